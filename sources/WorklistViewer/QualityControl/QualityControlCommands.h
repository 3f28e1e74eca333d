#pragma once

#include "Platform/Commands/CommandTarget.h"

#include <vector>

class DMImage;
class DMLumedraDoc;
class DMQCAction;

// The commands of the quality control menu. They act on what is selected in the work list; windows that show something
// else say what it is.
class QualityControlCommands : public platform::CommandTarget {
public:
    using Images = std::vector<DMImage*>;

    explicit QualityControlCommands(DMLumedraDoc& document) : document(document) {}

protected:
    // An image of the one patient, study or series that a command is about; at image level, one of the patient whose
    // opened images it is about. Null when there is no such image, or when there are several such elements.
    virtual DMImage* FindImage(int level) const;
    virtual Images GetSelectedImages() const;
    // Ask the user where he may be wrong.
    virtual bool AreMeant(const Images& /*selected*/) const { return true; }
    virtual bool IsFoundOneMeant(int /*level*/) const { return true; }
    // Comes before what the user sees is changed.
    virtual void PrepareChange() {}

    DMLumedraDoc& document;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnLogin();
    void OnUpdateLogin(platform::CommandState& state);
    void OnLogout();
    void OnUpdateLogout(platform::CommandState& state);
    Images GetOpenedImages(const DMImage& image) const; // of its patient, as far as they have come
    void OnChange(unsigned id);
    void OnUpdateChange(platform::CommandState& state);
    void OnImport();
    void OnUpdateImport(platform::CommandState& state);
    void Run(DMQCAction& action);
};
