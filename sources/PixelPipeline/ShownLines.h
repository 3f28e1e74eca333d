#pragma once

// The columns or rows of an image that a picture shows: all from the first to the last, or some at equal distances.
struct ShownLines {
    int first;
    int last;
    int distance;

    int GetCount() const { return last < first ? 0 : (last - first) / distance + 1; }
};
