#pragma once

#include "StudyDataModel/Hanging/DMHangingProtocolMonitorViewPort.h"

#include <cstdint>
#include <vector>

// What a hanging protocol shows on one monitor: a grid of viewports, kept row by row. A place outside it throws.
class DMHangingProtocolMonitor : public DMNamedObject {
public:
    using ViewPorts = std::vector<DMHangingProtocolMonitorViewPort>;

    // Without viewports the grid is filled with default ones.
    DMHangingProtocolMonitor(bool enabled, int rows, int columns, bool displayToolbars, ViewPorts viewPorts = {});

    const ViewPorts& GetViewPorts() const { return mViewPortVector; }
    ViewPorts& GetViewPorts() { return mViewPortVector; }
    std::size_t GetNumberOfViewPorts() const { return mViewPortVector.size(); }
    DMHangingProtocolMonitorViewPort& GetViewPortAt(std::size_t index);
    const DMHangingProtocolMonitorViewPort& GetViewPortAt(std::size_t index) const;
    void SetViewPortAt(std::size_t index, const DMHangingProtocolMonitorViewPort& viewPort);
    DMHangingProtocolMonitorViewPort& GetViewPort(int row, int column) { return GetViewPortAt(IndexOf(row, column)); }
    const DMHangingProtocolMonitorViewPort& GetViewPort(int row, int column) const {
        return GetViewPortAt(IndexOf(row, column));
    }
    void SetViewPort(int row, int column, const DMHangingProtocolMonitorViewPort& viewPort) {
        SetViewPortAt(IndexOf(row, column), viewPort);
    }

    void SetMatrix(int rows, int columns); // all viewports become default ones
    void CreateDefaultViewPorts();

    bool HasViewPortWithoutDisplayCriteria() const;
    bool UsesPriorStudy() const;
    bool AsksForSameImages(const DMHangingProtocolMonitor& other) const; // however many viewports have them
    std::size_t FindFirstToRead() const;                                 // the index of its viewport

    bool mbEnabled;
    bool mbDisplayToolbars;
    std::int32_t mRows;
    std::int32_t mColumns;

private:
    std::size_t IndexOf(int row, int column) const;

    ViewPorts mViewPortVector;
};
