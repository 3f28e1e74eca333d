#pragma once

#include "archive/Archive.h"

namespace archive {

// Where a running archive takes orders: see ControlClient.h for what goes over it.
int ListenForOrders(const std::filesystem::path& path);
void ServeOrder(Archive& archive, int socket);

} // namespace archive
