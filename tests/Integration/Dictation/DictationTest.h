#pragma once

#include "Integration/Dictation/DMSelection.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/ScriptedMessageBoxes.h"

#include <gmock/gmock.h>

// A document whose work list holds the selected studies of Maria Pappas.
class DictationTest : public testing::Test {
protected:
    struct Study {
        const char* accessionNumber;
        const char* diagnosed = "";
        const char* statusId = "VERIFIED";
    };

    // The newest first
    void AddStudies(const std::vector<Study>& studies) {
        for (int day = 28; const auto& study : studies) {
            const std::string number = std::to_string(day--);
            Add(patient, {{tag::StudyInstanceUID, ("1.2." + number).c_str()},
                          {tag::StudyDate, ("202403" + number).c_str()},
                          {tag::AccessionNumber, study.accessionNumber},
                          {tag::Diagnosed, study.diagnosed},
                          {tag::StudyStatusID, study.statusId}});
        }
        patient.SetSelected(true, true, true);
    }

    static std::vector<std::string> GetNumbers(const std::vector<DMSpeechStudy>& studies) {
        std::vector<std::string> numbers;
        std::ranges::transform(studies, std::back_inserter(numbers), &DMSpeechStudy::accessionNumber);
        return numbers;
    }

    Workstation workstation;
    DMLumedraDoc& document = workstation.GetDocument();
    DMDicomTreeElement& patient = Add(document.GetWorkList(), {{tag::PatientID, "4711"},
                                                               {tag::PatientName, "Pappas^Maria"},
                                                               {tag::PatientBirthDate, "19610417"},
                                                               {tag::PatientSex, "F"}});
};
