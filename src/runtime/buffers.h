#pragma once

#include <memory>
#include <mutex>
#include <span>
#include <utility>
#include <vector>

#include "runtime/bytes.h"

namespace runtime {

// Uninitialised memory, up to gigabytes. It is a range of bytes, so it passes wherever a span is wanted.
class Buffer {
 public:
  Buffer() = default;
  explicit Buffer(std::size_t size) : bytes(new Byte[size]), length(size) {}
  Buffer(Buffer&& other) noexcept : bytes(std::move(other.bytes)), length(std::exchange(other.length, 0)) {}
  Buffer& operator=(Buffer&& other) noexcept {
    bytes = std::move(other.bytes);
    length = std::exchange(other.length, 0);
    return *this;
  }

  Byte* data() const { return bytes.get(); }
  std::size_t size() const { return length; }
  bool empty() const { return length == 0; }
  Byte* begin() const { return data(); }
  Byte* end() const { return data() + length; }
  Byte& operator[](std::size_t at) const { return bytes[at]; }
  std::span<Byte> Span() const { return {data(), length}; }

 private:
  std::unique_ptr<Byte[]> bytes;
  std::size_t length = 0;
};

// A buffer that goes back to the process's pool by itself.
class PooledBuffer {
 public:
  PooledBuffer() = default;
  PooledBuffer(PooledBuffer&& other) noexcept : block(std::move(other.block)), length(std::exchange(other.length, 0)) {}
  PooledBuffer& operator=(PooledBuffer other) noexcept {
    std::swap(block, other.block);
    std::swap(length, other.length);
    return *this;
  }
  ~PooledBuffer();

  Byte* data() const { return block.data(); }
  std::size_t size() const { return length; }
  bool empty() const { return length == 0; }
  Byte* begin() const { return data(); }
  Byte* end() const { return data() + length; }
  Byte& operator[](std::size_t at) const { return block[at]; }
  std::span<Byte> Span() const { return {data(), length}; }

 private:
  friend PooledBuffer RentBuffer(std::size_t size);
  Buffer block;
  std::size_t length = 0;
};

// Exactly `size` bytes, with old content.
PooledBuffer RentBuffer(std::size_t size);
// The number of bytes that the pool keeps now: 64 MiB at most.
std::size_t PooledBytes();
void EmptyBufferPool();

// Keeps up to `keep` objects for the next user, on any thread. T::Clear() is called on return. The pool may die before
// what was rented.
template <class T>
class ObjectPool {
  struct Shelf {
    std::mutex gate;
    std::vector<std::unique_ptr<T>> objects;
    std::size_t keep = 0;
  };

 public:
  struct Return {
    std::weak_ptr<Shelf> home;
    void operator()(T* rented) const {
      std::unique_ptr<T> object(rented);
      object->Clear();
      if (auto shelf = home.lock()) {
        std::lock_guard lock(shelf->gate);
        if (shelf->objects.size() < shelf->keep) shelf->objects.push_back(std::move(object));
      }
    }
  };
  using Rented = std::unique_ptr<T, Return>;

  explicit ObjectPool(int keep) {
    shelf->keep = std::size_t(keep);
    shelf->objects.reserve(shelf->keep);
  }

  Rented Rent() {
    std::unique_lock lock(shelf->gate);
    if (shelf->objects.empty()) {
      lock.unlock();
      return Rented(new T(), Return{shelf});
    }
    Rented object(shelf->objects.back().release(), Return{shelf});
    shelf->objects.pop_back();
    return object;
  }

 private:
  std::shared_ptr<Shelf> shelf = std::make_shared<Shelf>();
};

}  // namespace runtime
