#include "archive/Services/Exchange.h"

namespace archive {

void Echo(Archive&, Exchange& exchange) {
    exchange.Answer(STATUS_ECHO_Success);
}

} // namespace archive
