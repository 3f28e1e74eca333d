#include "UnreliableArchive.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>

#include <regex>
#include <set>

namespace {

// Orders for the archive, but for the last two. Each answer is delayed, and a query has hundreds.
const char* const disturbances[] = {
    "fault any delay 20",
    "fault annotate delay 3000",
    "fault modify delay 2000",
    "fault delete delay 2000",
    "fault association busy times 5",
    "fault annotate status 0xA700 times 3",
    "fault find status 0xA700 times 3",
    "fault any status 0xA700 times 5",
    "fault annotate silence times 1",
    "fault modify silence times 1",
    "fault delete silence times 1",
    "fault any drop 0 times 2",
    "fault any abort 0 times 2",
    "stop",
    "suspend",
};

std::filesystem::path SaveStudies() {
    std::vector<samples::Images> studies;
    for (int patient = 1, count = 0; count < imageCount; ++patient)
        for (const int study : {1, 2}) {
            const std::string number = std::to_string(patient);
            samples::Images images = samples::CrThorax(
                {.patient = {.id = "P" + number, .name = "Doe" + number}, .number = study, .matrix = 16});
            for (auto& make : images)
                make = [make, uid = MakeImageUid(++count), weight = std::to_string(count)] {
                    auto image = make();
                    image->putAndInsertString(DCM_SOPInstanceUID, uid.c_str());
                    image->putAndInsertString(DCM_PatientWeight, weight.c_str());
                    return image;
                };
            studies.push_back(images);
        }
    return samples::Save(studies, test::SandboxFolder() / "studies");
}

} // namespace

// Short ones, so that people can read what happens
std::string MakeImageUid(int number) {
    return "2.25." + std::to_string(100 + number);
}

UnreliableArchive::UnreliableArchive()
    : archive({.objects = {SaveStudies()}, .orders = {"account anna secret Expert=Y"}}) {}

const std::string& UnreliableArchive::Disturb(std::mt19937& random) {
    disturbance = disturbances[random() % std::size(disturbances)];
    if (disturbance == "stop")
        archive.Stop();
    else if (disturbance == "suspend")
        archive.Suspend();
    else
        archive.Order(disturbance);
    return disturbance;
}

void UnreliableArchive::Calm() {
    if (disturbance == "stop")
        archive.Restart();
    else if (disturbance == "suspend")
        archive.Resume();
    else
        archive.Order("clear");
    disturbance.clear();
}

Expectations::Values UnreliableArchive::Read() const {
    Expectations::Values values;
    std::map<std::string, std::set<std::string>> names;
    for (const auto& file : std::filesystem::directory_iterator(archive.ObjectFolder())) {
        const DMDataset image(file.path());
        const auto get = [&](std::uint32_t tag) { return image.FindValue(tag).value_or(""); };
        const std::string uid = get(tag::SOPInstanceUID);
        values["patient of " + uid] += get(tag::PatientID); // two images of one UID are seen as well
        values["weight of " + uid] = get(tag::PatientWeight);
        if (const std::string diagnosis = get(tag::Diagnosed); !diagnosis.empty())
            values["diagnosis of " + uid] = diagnosis;
        if (const std::string calibration = get(tag::PixPm); !calibration.empty())
            values["calibration of " + uid] = std::to_string(std::stoi(calibration));
        names["name of " + get(tag::PatientID)].insert(get(tag::PatientName));

        const std::string annotations = get(tag::GraphAttribute);
        const std::regex mark("'(mark\\d+)'");
        for (std::sregex_iterator found(annotations.begin(), annotations.end(), mark), end; found != end; ++found)
            values[found->str(1)] += uid;
    }
    for (const auto& [thing, different] : names)
        for (const std::string& name : different)
            values[thing] += (values[thing].empty() ? "" : " and ") + name;
    return values;
}
