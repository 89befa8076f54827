#include "bundle_writer.h"

#include "io/zlib_stream.h"

TwXMLItem* BundleWriter::Add(const TwString& element, const TwString& id, const std::vector<uint8_t>& bytes,
                             bool compress) {
    const int64_t offset = data_.GetSize();
    if (compress) {
        TwZLibStream stream;
        stream.Open(&data_, true);
        stream.Write(bytes.data(), int(bytes.size()));
        stream.Finish();
    } else {
        data_.Write(bytes.data(), int(bytes.size()));
    }
    TwXMLItem* entry = document_.GetOrAddSubItem("resources")->AddSubItem(element);
    entry->SetAttribute("id", id);
    entry->SetIntAttribute("offset", int(offset));
    entry->SetIntAttribute("size", int(data_.GetSize() - offset));
    if (compress) entry->SetIntAttribute("compressed", 1);
    return entry;
}

std::vector<uint8_t> BundleWriter::GetBytes(bool plain) {
    TwMemoryStream text;
    if (plain)
        document_.Write(text, true);
    else
        document_.SaveCompressed(text);
    std::vector<uint8_t> bytes(12);
    for (int i = 0; i < text.GetSize(); ++i)
        if (!plain || text.GetData()[i] != '\n') bytes.push_back(text.GetData()[i]);
    const auto store = [&](int offset, size_t length) {
        for (int i = 0; i < 4; ++i) bytes[offset + i] = uint8_t(length >> 8 * i);
    };
    store(4, bytes.size() - 12);
    store(8, size_t(data_.GetSize()));
    bytes.insert(bytes.end(), data_.GetData(), data_.GetData() + data_.GetSize());
    return bytes;
}
