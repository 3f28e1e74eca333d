// Text values in the character set that the first line names, and the XML form of a tree. What is read must be UTF-8,
// and must survive being written and read again.
#include "DicomDataModel/DataSets/CharacterSet.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    const auto characterSet = input.substr(0, input.find('\n'));
    const auto text = DecodeText(input.substr(std::min(characterSet.size() + 1, size)), characterSet);
    if (EncodeText(text, "ISO_IR 192") != text)
        std::abort();
    if (const auto bytes = EncodeText(text, characterSet); bytes && text.find('\x1b') == text.npos)
        if (DecodeText(*bytes, characterSet) != text)
            std::abort();

    try {
        DMDicomTreeElement element(level::Study);
        element.ReadXml(input);
        std::string written;
        element.WriteXmlTree(written);
    } catch (const DMException&) {
    }
    return 0;
}
