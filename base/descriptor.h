/*
 * Gives a file descriptor one owner at a time, which closes it unless release() has handed the
 * number out.
 */
#pragma once

#include <utility>

#include <unistd.h>

namespace base {

// A file descriptor that closes itself; -1 is none.
class Descriptor {
public:
    explicit Descriptor(int number = -1) : number_(number) {}
    Descriptor(Descriptor&& other) noexcept : number_(other.release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        // The old number moves to other, whose destructor closes it.
        std::swap(number_, other.number_);
        return *this;
    }
    ~Descriptor() {
        if (number_ >= 0) ::close(number_);
    }
    int get() const { return number_; }
    int release() { return std::exchange(number_, -1); }

private:
    int number_;
};

}  // namespace base
