#pragma once

class DMOrthoTemplateData;

// Is shown orthopaedic templates one by one.
class DMOrthoTemplateDataVisitor {
public:
    virtual ~DMOrthoTemplateDataVisitor() = default;
    virtual void Visit(const DMOrthoTemplateData& data) = 0;
};
