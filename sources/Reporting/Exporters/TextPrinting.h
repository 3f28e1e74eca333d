#pragma once

#include <string>

class DMImage;
class QPrinter;
class QTextDocument;

// The patient and study: "Doe, Jane (4711), born 1970-05-17, study of 2026-12-25"
std::string DescribeSubject(const DMImage& image);

// Prints a text on as many pages as it takes. Each tells its number, and those after the first, which may get separated
// from it, the subject. Lays the text out anew for this paper.
void PrintText(QTextDocument& text, const std::string& subject, QPrinter& printer);
