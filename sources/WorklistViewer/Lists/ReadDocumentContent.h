#pragma once

#include <cstdint>
#include <map>
#include <string>

class DMDataset;

// What a key object document says, by tags such as Text Value and Person Name: of each the first value in its content
// tree.
std::map<std::uint32_t, std::string> ReadDocumentContent(const DMDataset& document);
