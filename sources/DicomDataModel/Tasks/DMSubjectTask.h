#pragma once

class DMDicomMessenger;

// Something that a task pool carries out.
class DMSubjectTask {
public:
    virtual ~DMSubjectTask() = default;
    virtual void Execute(DMDicomMessenger& messenger) = 0;
    // In place of Execute, when the request is thrown away before its turn.
    virtual void Discard(DMDicomMessenger& /*messenger*/) {}
};
