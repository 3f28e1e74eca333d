#include "PixelPipeline/OverlaysAndShutters/DMRectangularShutter.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"

void DMRectangularShutter::Read(const DMDataset& dataset) {
    edges.left = dataset.GetUint16(tag::ShutterLeftVerticalEdge);
    edges.top = dataset.GetUint16(tag::ShutterUpperHorizontalEdge);
    edges.right = dataset.GetUint16(tag::ShutterRightVerticalEdge);
    edges.bottom = dataset.GetUint16(tag::ShutterLowerHorizontalEdge);
    if (edges.right < edges.left || edges.bottom < edges.top)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The edges of the shutter are no rectangle.\n");
}

bool DMRectangularShutter::IsInside(int column, int row) const {
    return edges.left < column && column < edges.right && edges.top < row && row < edges.bottom;
}
