#include "DicomDataModel/DataSets/DicomXml.h"

#include <charconv>
#include <cstdio>

namespace {

// The next '<' that does not begin a closing tag.
std::size_t FindXmlOpeningTag(std::string_view text, std::size_t position) {
    position = text.find('<', position);
    while (position != XmlNotFound && text.substr(position + 1).starts_with('/'))
        position = text.find('<', position + 1);
    return position;
}

} // namespace

void AppendXmlElement(std::string& out, std::string_view name, std::string_view value) {
    out.append("<").append(name).append(">").append(value).append("</").append(name).append(">\n");
}

void AppendXmlStartTag(std::string& out, std::string_view name, std::string_view attributeName,
                       std::string_view attributeValue) {
    out.append("<").append(name);
    if (!attributeName.empty())
        out.append(" ").append(attributeName).append("=\"").append(attributeValue).append("\"");
    out.append(">\n");
}

void AppendXmlEndTag(std::string& out, std::string_view name) {
    out.append("</").append(name).append(">\n");
}

bool GetXmlElementValue(std::string_view text, std::string_view name, std::string_view& value) {
    const auto found = text.find(name);
    if (found == XmlNotFound)
        return false;
    const auto start = text.find('>', found);
    value = start == XmlNotFound ? std::string_view() : text.substr(start + 1);
    value = value.substr(0, value.find("</"));
    return true;
}

bool GetXmlAttributeValue(std::string_view text, std::string_view name, std::string_view& value) {
    const auto found = text.find(name);
    const auto start = found == XmlNotFound ? found : text.find('"', found);
    const auto end = start == XmlNotFound ? start : text.find('"', start + 1);
    if (end == XmlNotFound)
        return false;
    value = text.substr(start + 1, end - start - 1);
    return true;
}

std::size_t GetNextXmlElement(std::string_view text, std::string_view& name, std::string_view& value,
                              std::size_t position) {
    const auto start = FindXmlOpeningTag(text, position);
    const auto nameEnd = start == XmlNotFound ? start : text.find('>', start);
    const auto valueEnd = nameEnd == XmlNotFound ? nameEnd : text.find("</", nameEnd);
    const auto end = valueEnd == XmlNotFound ? valueEnd : text.find('>', valueEnd);
    if (end == XmlNotFound)
        return XmlNotFound;
    name = text.substr(start + 1, nameEnd - start - 1);
    value = text.substr(nameEnd + 1, valueEnd - nameEnd - 1);
    return end;
}

std::size_t ExtractXmlBlock(std::string_view text, std::string_view name, std::string_view& content,
                            std::size_t position) {
    const std::string opening = '<' + std::string(name);
    const std::string closing = "</" + std::string(name);
    const auto found = text.find(opening, position);
    const auto start = found == XmlNotFound ? found : text.find('>', found);
    const auto end = start == XmlNotFound ? start : text.find(closing, start);
    if (end == XmlNotFound)
        return XmlNotFound;
    content = text.substr(start + 1, end - start - 1);
    return end + closing.size();
}

std::string XmlTagName(std::uint32_t tag) {
    char name[9];
    std::snprintf(name, sizeof name, "%08x", tag);
    return name;
}

std::uint32_t ParseHexTag(std::string_view name) {
    std::uint32_t tag = 0;
    const auto [end, error] = std::from_chars(name.data(), name.data() + name.size(), tag, 16);
    return error == std::errc() && end == name.data() + name.size() ? tag : 0;
}
