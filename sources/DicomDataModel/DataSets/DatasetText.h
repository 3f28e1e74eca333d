#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

class DcmElement;
class DcmItem;

// The texts of a toolkit data set, in UTF-8 on this side whatever character set the data set declares.

// None when the toolkit cannot give the element as text.
std::optional<std::string> ReadText(DcmItem& item, DcmElement& element);

// The bytes that the item has to hold for the text. When its character set lacks a letter, the whole data set moves to
// one that has them all: to Latin-1 if that is enough, else to UTF-8. None for text that is no valid UTF-8.
std::optional<std::string> EncodeTextFor(DcmItem& item, std::string_view text);

// Declares another character set and rewrites all texts in it. Instead of a set that cannot hold them UTF-8 is used.
void SetCharacterSet(DcmItem& item, const std::string& characterSet);

// A copy of the item, ready to become part of the data set and its character set.
std::unique_ptr<DcmItem> CopyItemFor(DcmItem& dataset, DcmItem& item);
