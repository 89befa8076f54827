#include "core/shared.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

TwByteBuffer::TwByteBuffer(const TwByteBuffer& source) {
    Resize(source.size_);
    if (size_ > 0) std::memcpy(data_, source.data_, size_);
}

TwByteBuffer& TwByteBuffer::operator=(TwByteBuffer source) noexcept {
    std::swap(data_, source.data_);
    std::swap(size_, source.size_);
    std::swap(owned_, source.owned_);
    return *this;
}

void TwByteBuffer::Free() noexcept {
    if (owned_) std::free(data_);
    data_ = nullptr;
    size_ = 0;
    owned_ = true;
}

uint8_t* TwByteBuffer::WritableData() {
    if (!owned_) *this = TwByteBuffer(*this);
    return data_;
}

void TwByteBuffer::Resize(int size) {
    size = std::max(size, 0);
    if (size == 0) return Free();
    WritableData();
    auto* data = static_cast<uint8_t*>(std::realloc(data_, size));
    if (!data) throw std::bad_alloc();
    if (size > size_) std::memset(data + size_, 0, size - size_);
    data_ = data;
    size_ = size;
}

void TwByteBuffer::AttachExternal(const void* data, int size) noexcept {
    Free();
    data_ = static_cast<uint8_t*>(const_cast<void*>(data));
    size_ = size;
    owned_ = false;
}
