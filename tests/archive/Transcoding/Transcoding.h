#pragma once

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>

namespace archive {

// Before anything is transcoded, and after all is done.
void RegisterDecoders();
void ReleaseDecoders();

// Brings the pixels into the form that a transfer syntax needs. Between compressed forms there is only the way to JPEG
// 2000, without loss. False when there is no way.
bool Transcode(DcmDataset& data, E_TransferSyntax wanted);

} // namespace archive
