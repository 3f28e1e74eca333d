#include "DicomDataModel/Codecs/DMPixelData.h"
#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMPixelPipeline.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "Support/ServerProcess.h"
#include "comparison/ForeignPicture.h"

#include <dcmtk/dcmdata/dctk.h>

#include <iostream>

namespace {

constexpr const char* usage = R"(compare-pictures FOLDER [--pictures FOLDER]
Shows each DICOM file below the folder as the workstation does, and compares that with what the converter of the toolkit
makes of it (dcm2pnm, for JPEG 2000 with the help of gdcmconv). Writes a line for each file:

  right      but for rounding: up to three shades, in a narrow window up to two values; of many frames the first, the
             middle and the last one count
  different  by so many of 256 shades
  refused    the workstation does not show it, and says why
  alone      the workstation shows it, but the converter can't

Ends with status 1 when a picture is different. With --pictures it leaves both pictures of each frame in that folder.
)";

using Path = std::filesystem::path;

struct Options {
    Path folder;
    Path pictures;
};

Options ParseOptions(const std::vector<std::string>& arguments) {
    Options options;
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
        if (*argument == "--pictures" && argument + 1 != arguments.end())
            options.pictures = *++argument;
        else if (options.folder.empty() && !argument->starts_with('-'))
            options.folder = *argument;
        else
            throw std::invalid_argument("Unknown: " + *argument);
    }
    if (!std::filesystem::is_directory(options.folder))
        throw std::invalid_argument("A folder is missing");
    return options;
}

std::vector<Path> FindFiles(const Path& folder) {
    std::vector<Path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.is_regular_file())
            files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

// An image as the converter shows it, which knows neither JPEG 2000 nor the functional groups of enhanced images.
class ForeignImage {
public:
    explicit ForeignImage(const Path& path) {
        Load(path);
        if (!DcmXfer(file.getDataset()->getOriginalXfer()).isEncapsulated())
            return;
        const Path native = test::SandboxFolder() / "native.dcm";
        test::ServerProcess converter({"gdcmconv", "--raw", path, native});
        if (converter.WaitForEnd() != 0)
            throw std::runtime_error(converter.Output());
        Load(native);
    }

    // With its own window or table, or with the given window where it has none. The converter rounds all values of the
    // modality, so it gets the window in stored values.
    QImage Show(int frame, const DMWindowLevel& defaultWindow) {
        DcmDataset& dataset = *file.getDataset();
        const double slope = FindNumber(DCM_RescaleSlope, frame).value_or(1);
        const double intercept = FindNumber(DCM_RescaleIntercept, frame).value_or(0);
        const double centre = FindNumber(DCM_WindowCenter, frame).value_or(defaultWindow.GetCenter());
        const double width = FindNumber(DCM_WindowWidth, frame).value_or(defaultWindow.GetWidth());
        const auto setWindow = [](double centre, double width) {
            return std::vector<std::string>{"+Ww", std::to_string(centre), std::to_string(width)};
        };
        std::vector<std::string> options;
        OFString colours;
        dataset.findAndGetOFString(DCM_PhotometricInterpretation, colours);
        greatestRounding = 3;
        if (colours.compare(0, 10, "MONOCHROME") != 0) {
            options = {"-W"};
        } else if (dataset.tagExists(DCM_VOILUTSequence)) {
            options = {"+Wl", "1"};
        } else if (dataset.tagExists(DCM_ModalityLUTSequence) || slope <= 0) {
            options = setWindow(centre, width);
        } else {
            options = setWindow((centre - intercept) / slope, width / slope);
            options.push_back("-M");
            greatestRounding = std::max(greatestRounding, 2 * 256 * slope / width);
        }
        options.insert(options.end(), {"+F", std::to_string(frame)});
        return test::ConvertToPicture(dataset, options);
    }

    // How many shades the last picture may differ by from another one that is right
    double GetGreatestRounding() const { return greatestRounding; }

private:
    void Load(const Path& path) {
        const OFCondition condition = file.loadFile(path.c_str());
        if (condition.bad())
            throw std::runtime_error(condition.text());
        file.loadAllDataIntoMemory();
    }

    // From wherever the data set tells it, first of all for this frame
    std::optional<double> FindNumber(const DcmTagKey& tag, int frame) {
        DcmItem* frameGroup = nullptr;
        file.getDataset()->findAndGetSequenceItem(DCM_PerFrameFunctionalGroupsSequence, frameGroup, frame - 1);
        Float64 number = 0;
        for (DcmItem* const item : {frameGroup, static_cast<DcmItem*>(file.getDataset())})
            if (item && item->findAndGetFloat64(tag, number, 0, OFTrue).good())
                return number;
        return std::nullopt;
    }

    DcmFileFormat file;
    double greatestRounding = 0;
};

class Comparison {
public:
    Comparison(const Path& file, const Path& pictures) : file(file), pictures(pictures) {}

    bool IsDifferent() const { return isDifferent; }

    std::string Run() {
        try {
            auto dataset = std::make_unique<DMDataset>(file.string());
            DecodePixelData(*dataset->GetDcmDataset());
            image.SetDataset(std::move(dataset));
        } catch (const DMException& exception) {
            return "refused    " + exception.GetDescription();
        }
        image.ValidateDataset();
        if (!image.IsLoaded())
            return "refused    " + image.GetInvalidReason();
        if (image.GetPixelData().empty())
            return "refused    It is a report.";
        try {
            return CompareFrames();
        } catch (const std::runtime_error& error) {
            return std::string("alone      ") + error.what();
        }
    }

private:
    std::string CompareFrames() {
        ForeignImage foreign(file);
        const int count = static_cast<int>(image.GetFrameList()->GetFrameCount());
        for (const int frame : std::set{1, (count + 1) / 2, count}) {
            DMPixelPipeline pipeline(DMFrame(&image, frame));
            const QImage own = Show(pipeline), expected = foreign.Show(frame, pipeline.ComputeDefaultWindow());
            Keep(own, frame, ".png");
            Keep(expected, frame, ".expected.png");
            const int difference = test::CompareShades(own, expected);
            isDifferent = difference > foreign.GetGreatestRounding();
            if (isDifferent)
                return "different  by " + std::to_string(difference) + " shades in frame " + std::to_string(frame);
        }
        return "right";
    }

    static QImage Show(DMPixelPipeline& pipeline) {
        DMGdiplusBitmap bitmap;
        pipeline.Process({.showShutters = false}, bitmap); // the converter has none
        return bitmap.GetGdiplusBitmap().convertToFormat(QImage::Format_RGB888);
    }

    void Keep(const QImage& picture, int frame, const char* ending) const {
        const std::string name = file.filename().string() + "." + std::to_string(frame) + ending;
        if (!pictures.empty())
            picture.save(QString::fromStdString(pictures / name));
    }

    const Path file;
    const Path pictures;
    DMImage image;
    bool isDifferent = false;
};

std::string InOneLine(std::string text) {
    std::ranges::replace(text, '\n', ' ');
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

} // namespace

int main(int argc, char** argv) {
    OFLog::configure(OFLogger::OFF_LOG_LEVEL);
    SetLogThreshold(LogLevel::Audit);
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (std::ranges::count(arguments, "--help") > 0) {
        std::cout << usage;
        return 0;
    }
    try {
        const Options options = ParseOptions(arguments);
        bool isAnyDifferent = false;
        for (const Path& file : FindFiles(options.folder)) {
            Comparison comparison(file, options.pictures);
            const std::string result = InOneLine(comparison.Run());
            std::cout << file.lexically_relative(options.folder).string() << ": " << result << std::endl;
            isAnyDifferent |= comparison.IsDifferent();
        }
        return isAnyDifferent ? 1 : 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n\n" << usage;
        return 2;
    }
}
