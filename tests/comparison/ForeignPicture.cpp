#include "comparison/ForeignPicture.h"

#include "Support/ServerProcess.h"
#include "samples/SampleStudies.h"

#include <cmath>
#include <stdexcept>

namespace test {

QImage ConvertToPicture(DcmDataset& dataset, const std::vector<std::string>& options) {
    const std::string image = SandboxFolder() / "image.dcm", picture = SandboxFolder() / "picture.pnm";
    samples::Save(dataset, image);
    std::vector<std::string> command = {"dcm2pnm", image, picture};
    command.insert(command.end(), options.begin(), options.end());
    ServerProcess converter(command);
    if (converter.WaitForEnd() != 0)
        throw std::runtime_error(converter.Output());
    return QImage(QString::fromStdString(picture)).convertToFormat(QImage::Format_RGB888);
}

int CompareShades(const QImage& a, const QImage& b) {
    if (a.size() != b.size())
        return 256;
    int difference = 0;
    for (int row = 0; row < a.height(); ++row)
        for (int i = 0; i < a.width() * 3; ++i)
            difference = std::max(difference, std::abs(a.constScanLine(row)[i] - b.constScanLine(row)[i]));
    return difference;
}

} // namespace test
