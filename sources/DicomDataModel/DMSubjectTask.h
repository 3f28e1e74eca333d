#pragma once

class DMDicomMessenger;

// Something that a task pool carries out.
class DMSubjectTask {
public:
    virtual ~DMSubjectTask() = default;
    virtual void Execute(DMDicomMessenger& messenger) = 0;
};
