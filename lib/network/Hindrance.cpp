#include "network/Hindrance.h"

#include "text/NameOf.h"

namespace network {

Hindrance toHindrance(unsigned httpStatus) {
    switch (httpStatus) {
        // Some proxies remove the WebSocket headers from the request. The servers then answer with 400 or
        // 426.
        case 400:
        case 426:
        case 401:
        case 403:
        case 405:
        case 407:
        case 451:
            return Hindrance::Blocked;
        case 511:
            return Hindrance::SignInPage;
        default:
            return httpStatus / 100 == 2 || httpStatus / 100 == 3 ? Hindrance::SignInPage
                                                                  : Hindrance::Servers;
    }
}

const char* toString(Hindrance hindrance) {
    static constexpr const char* names[] = {
        "Nothing is in the way.",
        "There is no network.",
        "The proxy does not answer.",
        "The proxy asks for a password.",
        "There is a page to sign in at.",
        "The proxy does not let us through.",
        "The computer's clock is wrong, or the certificate too old.",
        "The certificate is not the service's.",
        "The servers don't answer.",
        "The servers don't know the support key.",
    };
    return text::nameOf(hindrance, names);
}

} // namespace network
