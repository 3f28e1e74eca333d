#pragma once

// Everything that the system names by UIDs of its own lies below this root: its implementation class, the classes of
// the private services, new objects. It is a UUID in decimal form, which needs no registration.
inline constexpr char UidRoot[] = "2.25.604472133459577351383948";
