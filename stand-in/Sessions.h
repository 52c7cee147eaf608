#pragma once

#include <memory>

#include "Page.h"
#include "Session.h"

// The path for the links of sessions.
inline constexpr std::string_view sessionPath = "/session";

// All support sessions. With a folder, each session has a file in "sessions" there, and is loaded after a
// restart.
class Sessions {
public:
    Sessions(Page& page, const std::filesystem::path& folder);

    // Without a PIN, the session gets a random one.
    Session& open(std::string pin = {});
    // Opens a session on a device. With `isAsked`, its signed-in user is asked first.
    Session& openOn(unsigned device, std::string_view technician, bool isAsked = false);
    // Throws when there is no such session.
    Session& find(unsigned number) const;
    Session& findFile(const std::string& guid) const;
    const std::vector<std::unique_ptr<Session>>& all() const { return _all; }

    // Accepts a client that knows a PIN.
    Response admit(Request& request) const;
    // The parameters for a new client, its params.json. With ?pin=PIN the client asks for the session itself.
    // With ?session=ID it opens the session directly. Without either, an agent gets a new session.
    Response parameters(Request& request);

    // The address of the parameters, for an installed client that knows a PIN.
    Response parametersAddress(Request& request) const;

    // Handles a message on a session's link. Returns its name, or an empty text for a repeated one.
    std::string take(Session::Client& client, const std::string& message);
    void leave(const Session::Client& client);

private:
    unsigned nextNumber() const { return static_cast<unsigned>(_all.size() + 1); }
    Journal nextJournal() const;
    Session& add(Session::Facts facts);
    template <class Fits>
    Session* findOpen(Fits fits) const;
    Session* findPin(const std::string& pin) const;

    SessionMessages _messages;
    const Session::TellPage _tellPage;
    const std::filesystem::path _folder;
    std::vector<std::unique_ptr<Session>> _all;
};
