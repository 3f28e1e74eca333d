#include "samples/PracticeSet.h"

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dcddirif.h>
#include <dcmtk/dcmdata/dctk.h>

#include <atomic>
#include <cstdio>
#include <iostream>
#include <mutex>
#include <thread>

namespace {

constexpr const char* usage = R"(make-samples FOLDER [OPTION...]
Writes phantom studies of every modality, with earlier ones of the same patients: most to FOLDER/archive, some to
FOLDER/disc with a DICOMDIR, as if the patients had brought them from another hospital.

  --today YYYYMMDD  the day that the dates count back from; the current one unless given
  --small           few and small images
  --jpeg2000        losslessly compressed, but for the disc
)";

struct Options {
    std::filesystem::path folder;
    std::chrono::year_month_day today;
    bool small = false;
    samples::Encoding encoding = samples::Encoding::ExplicitLittleEndian;
};

struct Job {
    samples::ImageMaker make;
    std::filesystem::path file;
    bool onDisc;
};

std::chrono::year_month_day Today() {
    const std::time_t now = std::time(nullptr);
    const std::tm* local = std::localtime(&now);
    return std::chrono::year(local->tm_year + 1900) / (local->tm_mon + 1) / local->tm_mday;
}

std::chrono::year_month_day ParseDay(const std::string& text) {
    int year = 0;
    unsigned month = 0, day = 0;
    if (text.size() == 8 && std::sscanf(text.c_str(), "%4d%2u%2u", &year, &month, &day) == 3) {
        const auto date = std::chrono::year(year) / month / day;
        if (date.ok())
            return date;
    }
    throw std::invalid_argument("'" + text + "' is no day written as YYYYMMDD");
}

Options ParseOptions(const std::vector<std::string>& arguments) {
    Options options;
    options.today = Today();
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
        if (*argument == "--small")
            options.small = true;
        else if (*argument == "--jpeg2000")
            options.encoding = samples::Encoding::Jpeg2000Lossless;
        else if (*argument == "--today" && argument + 1 != arguments.end())
            options.today = ParseDay(*++argument);
        else if (options.folder.empty() && !argument->starts_with('-'))
            options.folder = *argument;
        else
            throw std::invalid_argument("Unknown: " + *argument);
    }
    if (options.folder.empty())
        throw std::invalid_argument("A folder is missing");
    return options;
}

// File names follow the rules of DICOMDIR: at most eight capitals and digits.
std::vector<Job> PlanJobs(const Options& options) {
    std::vector<Job> jobs;
    for (auto& study : samples::PracticeSet(options.today)) {
        if (options.small) {
            study.examination.matrix = 128;
            study.examination.images = 5;
        }
        const auto folder =
            std::filesystem::path(study.examination.patient.id) / ("STUDY" + std::to_string(study.examination.number));
        int number = 0;
        for (auto& make : study.make(study.examination)) {
            char name[16];
            std::snprintf(name, sizeof name, "IM%05d", ++number);
            jobs.push_back({std::move(make), folder / name, study.onDisc});
        }
    }
    return jobs;
}

void Write(const Job& job, const Options& options) {
    const auto file = options.folder / (job.onDisc ? "disc" : "archive") / job.file;
    std::filesystem::create_directories(file.parent_path());
    // Discs of the general-purpose kind hold uncompressed images only.
    samples::Save(*job.make(), file, job.onDisc ? samples::Encoding::ExplicitLittleEndian : options.encoding);
}

void WriteAll(const std::vector<Job>& jobs, const Options& options) {
    std::atomic<std::size_t> next = 0;
    std::mutex lock;
    std::exception_ptr failure;
    std::vector<std::jthread> workers;
    for (unsigned worker = 0; worker < std::max(1u, std::thread::hardware_concurrency()); ++worker)
        workers.emplace_back([&] {
            try {
                for (std::size_t index = next++; index < jobs.size(); index = next++)
                    Write(jobs[index], options);
            } catch (...) {
                next = jobs.size();
                const std::scoped_lock locked(lock);
                failure = std::current_exception();
            }
        });
    workers.clear();
    if (failure)
        std::rethrow_exception(failure);
}

void WriteDicomdir(const std::vector<Job>& jobs, const std::filesystem::path& disc) {
    const auto check = [](const OFCondition& result) {
        if (result.bad())
            throw std::runtime_error(std::string("DICOMDIR: ") + result.text());
    };
    DicomDirInterface directory;
    check(directory.createNewDicomDir(DicomDirInterface::AP_GeneralPurpose, (disc / "DICOMDIR").c_str(), "SAMPLES"));
    for (const Job& job : jobs)
        if (job.onDisc)
            check(directory.addDicomFile(job.file.c_str(), disc.c_str()));
    check(directory.writeDicomDir());
}

} // namespace

int main(int argc, char** argv) {
    OFLog::configure(OFLogger::WARN_LOG_LEVEL);
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (std::ranges::count(arguments, "--help") > 0) {
        std::cout << usage;
        return 0;
    }
    try {
        const Options options = ParseOptions(arguments);
        const auto jobs = PlanJobs(options);
        WriteAll(jobs, options);
        WriteDicomdir(jobs, options.folder / "disc");
        std::cout << jobs.size() << " images in " << options.folder.string() << '\n';
    } catch (const std::invalid_argument& error) {
        std::cerr << error.what() << "\n\n" << usage;
        return 2;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
