#include "DicomDataModel/Network/DicomInput.h"

#include "DicomDataModel/Network/ReceivedData.h"

#include <dcmtk/dcmdata/dcfilefo.h>
#include <dcmtk/dcmdata/dcistrmf.h>

#include <stdexcept>

namespace {

constexpr unsigned short ownModule = 1023; // of those that the toolkit leaves to applications
makeOFConditionConst(nestedTooDeeply, ownModule, 1, OF_error, "Sequences are nested too deeply");
makeOFConditionConst(tooManyElements, ownModule, 2, OF_error, "Too many elements");
makeOFConditionConst(inflatedTooLarge, ownModule, 3, OF_error, "Too large when inflated");
makeOFConditionConst(valueTooLong, ownModule, 4, OF_error, "A value is too long");

constexpr std::ptrdiff_t maximalStack = 256 * 1024; // some 160 nested sequences; real reports have about 20
constexpr std::size_t maximalElements = 5'000'000;  // each takes some 200 bytes of memory, and as few as 8 in a file
constexpr offile_off_t maximalInflated = offile_off_t(2) << 30;

// An input stream that ends the reading when its data asks too much of the toolkit. The toolkit asks for the status
// before each element, item and sequence, from within the calls that have led there: so the stack tells the depth.
template <class InputStream>
class LimitedStream : public InputStream {
public:
    using InputStream::InputStream;

    OFCondition status() const override {
        if (start - StackPosition() > maximalStack)
            return nestedTooDeeply;
        if (++elements > maximalElements)
            return tooManyElements;
        if (inflating && this->tell() >= maximalInflated)
            return inflatedTooLarge;
        return InputStream::status();
    }

    offile_off_t read(void* buffer, offile_off_t length) override {
        return InputStream::read(buffer, inflating ? std::min(length, maximalInflated - this->tell()) : length);
    }

    OFCondition installCompressionFilter(E_StreamCompression type) override {
        inflating = true;
        return InputStream::installCompressionFilter(type);
    }

private:
    static const char* StackPosition() { return static_cast<const char*>(__builtin_frame_address(0)); }

    const char* start = StackPosition();
    mutable std::size_t elements = 0;
    bool inflating = false;
};

class ProducerStream : public DcmInputStream {
public:
    explicit ProducerStream(DcmProducer& producer) : DcmInputStream(&producer) {}
};

// The toolkit asks for a factory when a value is longer than it may read at once. It then skips the value and notices
// that the data ends before: otherwise it would make room for all that the element claims to hold.
class ReceivedStream : public LimitedStream<ProducerStream> {
public:
    using LimitedStream::LimitedStream;

    DcmInputStreamFactory* newFactory() const override { return new DcmInputFileStreamFactory("", 0); }
};

template <class Object>
OFCondition Read(Object& object, DcmInputStream& stream, E_TransferSyntax transferSyntax, Uint32 longestValue) {
    OFCondition condition;
    object.clear();
    object.transferInit();
    try {
        condition = object.read(stream, transferSyntax, EGL_noChange, longestValue);
    } catch (const std::out_of_range&) {
        condition = valueTooLong; // the toolkit stumbles when it shortens the types of directory records
    } catch (const std::bad_alloc&) {
        condition = EC_MemoryExhausted;
    }
    object.transferEnd();
    return condition;
}

} // namespace

OFCondition ReadDicomFile(const std::string& path, DcmFileFormat& file) {
    LimitedStream<DcmInputFileStream> stream(path.c_str());
    return stream.status().bad() ? stream.status() : Read(file, stream, EXS_Unknown, DCM_MaxReadLength);
}

OFCondition ReadDicomDataset(ReceivedData& data, E_TransferSyntax transferSyntax, DcmDataset& dataset) {
    const bool isDeflated = DcmXfer(transferSyntax).getStreamCompression() != ESC_none;
    const auto longestValue =
        std::min<std::size_t>(isDeflated ? maximalInflated : data.GetLength(), DCM_UndefinedLength - 1);
    ReceivedStream stream(data);
    return Read(dataset, stream, transferSyntax, static_cast<Uint32>(longestValue));
}
