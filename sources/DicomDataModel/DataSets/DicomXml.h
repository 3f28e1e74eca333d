#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The small XML-like text in which a tree of studies travels to and from a RIS. It is written without escaping and read
// by plain search: other programs rely on both.

inline constexpr std::size_t XmlNotFound = std::string_view::npos;

// Each adds a line.
void AppendXmlElement(std::string& out, std::string_view name, std::string_view value);
void AppendXmlStartTag(std::string& out, std::string_view name, std::string_view attributeName = {},
                       std::string_view attributeValue = {});
void AppendXmlEndTag(std::string& out, std::string_view name);

// The content behind the first occurrence of the name, anywhere in the text; false when the name does not occur.
bool GetXmlElementValue(std::string_view text, std::string_view name, std::string_view& value);
// What stands in the quotes behind the name.
bool GetXmlAttributeValue(std::string_view text, std::string_view name, std::string_view& value);

// These search from a position on and return the one behind what they have found, or XmlNotFound.
std::size_t GetNextXmlElement(std::string_view text, std::string_view& name, std::string_view& value,
                              std::size_t position);
std::size_t ExtractXmlBlock(std::string_view text, std::string_view name, std::string_view& content,
                            std::size_t position);

// Elements of attributes are named by the tag as eight hexadecimal digits. Any other name is tag 0.
std::string XmlTagName(std::uint32_t tag);
std::uint32_t ParseHexTag(std::string_view name);
