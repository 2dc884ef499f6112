#pragma once

#include <csignal>

namespace desktop {

// Signals that ask the launcher to end, for this thread and all that it starts from now on. At the end of a session,
// and with Ctrl C, the processes that show the page get them too. They inherit that these are blocked, and so live on
// until the page has saved.
inline void block_end_signals(bool block) {
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaddset(&signals, signal);
    pthread_sigmask(block ? SIG_BLOCK : SIG_UNBLOCK, &signals, nullptr);
}

}  // namespace desktop
