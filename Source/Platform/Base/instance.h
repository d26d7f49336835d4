#pragma once

#include "Platform/Base/error.h"

#include <string>
#include <vector>

// Finds the program that the same user runs already, through a socket in the user's runtime folder, and hands it the
// names of files to open. It answers as soon as it has them.
class Instance
{
public:
    Instance() = default;
    ~Instance();
    Instance(const Instance&) = delete;
    Instance& operator=(const Instance&) = delete;

    // Makes this process the one that runs. False when another one does. Without a folder for the socket nobody can be
    // found, and each runs for itself.
    bool Claim();
    // To the one that runs. An empty list only asks it to come to the front.
    [[nodiscard]] SystemError Send(const std::vector<std::string>& files) const;

    // Of the one that runs: readable when somebody has something to hand over; -1 without a socket.
    int GetDescriptor() const { return m_socket; }
    // Takes what one other start hands over. False when there was nothing after all.
    bool Receive(std::vector<std::string>& files);

private:
    int m_socket = -1;
    int m_lock = -1;
};
