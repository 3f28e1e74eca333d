#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"

#include <string>

// A structured report, whoever wrote it, as a page for people. What the report says is text in the page, never a part
// of its markup.
class DMDicomStructuredReport {
public:
    explicit DMDicomStructuredReport(const DMDataset& dataset); // throws unless it is a report

    // Throws when the report is damaged.
    std::string RenderHtml() const;

private:
    void Check() const;
    std::string RenderTable() const;
    std::string RenderContent() const;

    // Values as the page has them, empty when there is none.
    std::string GetText(std::uint32_t tag) const;
    std::string GetName(std::uint32_t tag) const;
    std::string GetDate(std::uint32_t tag) const;
    std::string GetDateTime(std::uint32_t dateTag, std::uint32_t timeTag) const;
    std::string DescribePatient() const;

    DMDataset report; // in UTF-8
};
