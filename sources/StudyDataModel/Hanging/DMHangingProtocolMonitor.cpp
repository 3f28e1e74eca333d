#include "StudyDataModel/Hanging/DMHangingProtocolMonitor.h"

#include "LumedraInfrastructure/Errors/DMException.h"

DMHangingProtocolMonitor::DMHangingProtocolMonitor(bool enabled, int rows, int columns, bool displayToolbars,
                                                   ViewPorts viewPorts)
    : mbEnabled(enabled),
      mbDisplayToolbars(displayToolbars),
      mRows(rows),
      mColumns(columns),
      mViewPortVector(std::move(viewPorts)) {
    if (mViewPortVector.empty())
        CreateDefaultViewPorts();
}

void DMHangingProtocolMonitor::SetMatrix(int rows, int columns) {
    mRows = rows;
    mColumns = columns;
    CreateDefaultViewPorts();
}

void DMHangingProtocolMonitor::CreateDefaultViewPorts() {
    mRows = std::clamp(mRows, 0, DMTileMatrix::GetMaxRowsOrColumns());
    mColumns = std::clamp(mColumns, 0, DMTileMatrix::GetMaxRowsOrColumns());
    mViewPortVector.assign(static_cast<std::size_t>(mRows * mColumns), DMHangingProtocolMonitorViewPort());
}

const DMHangingProtocolMonitorViewPort& DMHangingProtocolMonitor::GetViewPortAt(std::size_t index) const {
    if (index >= mViewPortVector.size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "HP ViewPort index too large.\n");
    return mViewPortVector[index];
}

DMHangingProtocolMonitorViewPort& DMHangingProtocolMonitor::GetViewPortAt(std::size_t index) {
    return const_cast<DMHangingProtocolMonitorViewPort&>(std::as_const(*this).GetViewPortAt(index));
}

void DMHangingProtocolMonitor::SetViewPortAt(std::size_t index, const DMHangingProtocolMonitorViewPort& viewPort) {
    GetViewPortAt(index) = viewPort;
}

// A negative place becomes an index that is too large.
std::size_t DMHangingProtocolMonitor::IndexOf(int row, int column) const {
    return static_cast<std::size_t>(column + std::int64_t(row) * mColumns);
}

bool DMHangingProtocolMonitor::HasViewPortWithoutDisplayCriteria() const {
    return !std::ranges::all_of(mViewPortVector, &DMHangingProtocolMonitorViewPort::HasDisplayCriteria);
}

bool DMHangingProtocolMonitor::AsksForSameImages(const DMHangingProtocolMonitor& other) const {
    const auto areAllAmong = [](const ViewPorts& viewPorts, const ViewPorts& others) {
        const auto getCriteria = [](const auto& viewPort) { return viewPort.mDisplayCriteria.GetCriteria(); };
        return std::ranges::all_of(viewPorts, [&](const auto& viewPort) {
            return std::ranges::find(others, getCriteria(viewPort), getCriteria) != others.end();
        });
    };
    return areAllAmong(mViewPortVector, other.mViewPortVector) && areAllAmong(other.mViewPortVector, mViewPortVector);
}

std::size_t DMHangingProtocolMonitor::FindFirstToRead() const {
    const auto first = std::ranges::min_element(mViewPortVector, &DMHangingProtocolMonitorViewPort::IsReadBefore);
    return static_cast<std::size_t>(first - mViewPortVector.begin());
}

bool DMHangingProtocolMonitor::UsesPriorStudy() const {
    return std::ranges::any_of(mViewPortVector, &DMHangingProtocolMonitorViewPort::UsesPriorStudy);
}
