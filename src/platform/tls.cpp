#include "platform/tls.h"

#include "platform/files.h"

#include <array>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <openssl/bio.h>
#include <openssl/ec.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>
#include <string_view>
#include <unistd.h>

namespace
{

template<auto free>
struct Freer
{
    template<class Object>
    void operator()(Object* object) const
    {
        free(object);
    }
};
using ContextPointer = std::unique_ptr<SSL_CTX, Freer<SSL_CTX_free>>;
using SslPointer = std::unique_ptr<SSL, Freer<SSL_free>>;
using KeyPointer = std::unique_ptr<EVP_PKEY, Freer<EVP_PKEY_free>>;
using CertificatePointer = std::unique_ptr<X509, Freer<X509_free>>;
using BioPointer = std::unique_ptr<BIO, Freer<BIO_free>>;
using BioMethodPointer = std::unique_ptr<BIO_METHOD, Freer<BIO_meth_free>>;

ContextPointer makeContext(const SSL_METHOD* method)
{
    ContextPointer context(SSL_CTX_new(method));
    SSL_CTX_set_min_proto_version(context.get(), TLS1_3_VERSION);
    // Frees the library's buffers while a stream is idle, since they would be most of a service's memory.
    SSL_CTX_set_mode(context.get(), SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER |
                                        SSL_MODE_RELEASE_BUFFERS);
    SSL_CTX_set_session_cache_mode(context.get(), SSL_SESS_CACHE_OFF);
    SSL_CTX_set_num_tickets(context.get(), 0);
    return context;
}

SSL_CTX* clientContext()
{
    static const ContextPointer context = []
    {
        ContextPointer made = makeContext(TLS_client_method());
        SSL_CTX_set_verify(made.get(), SSL_VERIFY_NONE, nullptr); // the caller compares keys
        return made;
    }();
    return context.get();
}

std::string fingerprint(const X509* certificate)
{
    std::uint8_t* encoded = nullptr;
    const int size = i2d_X509_PUBKEY(X509_get_X509_PUBKEY(certificate), &encoded);
    std::array<std::uint8_t, EVP_MAX_MD_SIZE> digest{};
    const bool digested = size > 0 && EVP_Digest(encoded, std::size_t(size), digest.data(), nullptr,
                                                 EVP_sha256(), nullptr) == 1;
    OPENSSL_free(encoded);
    if (!digested)
        return {};
    std::string text;
    constexpr int kGroups = 8;
    for (std::size_t group = 0; group < kGroups; ++group)
    {
        char digits[6];
        std::snprintf(digits, sizeof digits, "%s%02x%02x", group ? "-" : "", digest[group * 2],
                      digest[group * 2 + 1]);
        text += digits;
    }
    return text;
}

CertificatePointer signCertificate(EVP_PKEY* key)
{
    CertificatePointer certificate(X509_new());
    X509* const made = certificate.get();
    X509_set_version(made, X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(made), 1);
    ASN1_TIME_set_string(X509_getm_notBefore(made), "20000101000000Z");
    ASN1_TIME_set_string(X509_getm_notAfter(made), "99991231235959Z");
    X509_NAME* const name = X509_get_subject_name(made);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const std::uint8_t*>("Vorn lobby"),
                               -1, -1, 0);
    X509_set_issuer_name(made, name);
    X509_set_pubkey(made, key);
    return X509_sign(made, key, EVP_sha256()) > 0 ? std::move(certificate) : nullptr;
}

// Writes a new file that only its owner may read; it appears whole or not at all.
bool writePrivately(const std::string& file, std::string_view text)
{
    const std::string temporary = file + ".new";
    unlink(temporary.c_str()); // left by an attempt that was cut short
    std::FILE* const stream = PLATFORM_createPrivately(temporary);
    if (!stream)
        return false;
    const bool written =
        std::fwrite(text.data(), 1, text.size(), stream) == text.size() && PLATFORM_settle(stream);
    return std::fclose(stream) == 0 && written && rename(temporary.c_str(), file.c_str()) == 0;
}

// Connects the library to a Socket, and keeps the socket's errors, which the library would not pass on.
struct SocketEnd
{
    Socket socket;
    int error = 0;      // the last SocketResult that ended the stream
    int keyUpdates = 0; // that the other end has asked for
};

// The library answers the other end's requests to update the keys inside a call that reads, and then reads
// on. Without a limit, an endless series of requests would keep the calling thread there for ever. Our own
// programs never send any.
constexpr int kMostKeyUpdates = 16;

void countKeyUpdates(int sent, int, int type, const void* message, std::size_t size, SSL*, void* end)
{
    if (!sent && type == SSL3_RT_HANDSHAKE && size > 0 &&
        *static_cast<const std::uint8_t*>(message) == SSL3_MT_KEY_UPDATE)
        ++static_cast<SocketEnd*>(end)->keyUpdates;
}

int writeToSocket(BIO* bio, const char* data, int size)
{
    auto& end = *static_cast<SocketEnd*>(BIO_get_data(bio));
    BIO_clear_retry_flags(bio);
    const int sent = end.socket.send(std::as_bytes(std::span(data, std::size_t(size))));
    if (sent > 0)
        return sent;
    if (sent == kSocketNothing)
        BIO_set_retry_write(bio);
    else
        end.error = sent;
    return -1;
}

int readFromSocket(BIO* bio, char* buffer, int size)
{
    auto& end = *static_cast<SocketEnd*>(BIO_get_data(bio));
    BIO_clear_retry_flags(bio);
    if (end.keyUpdates > kMostKeyUpdates)
        return -1;
    const int received = end.socket.receive(std::as_writable_bytes(std::span(buffer, std::size_t(size))));
    if (received > 0)
        return received;
    if (received == kSocketNothing)
        BIO_set_retry_read(bio);
    else
        end.error = received;
    return -1;
}

long controlSocket(BIO*, int command, long, void*)
{
    return command == BIO_CTRL_FLUSH; // flushing succeeds, because nothing is buffered
}

const BIO_METHOD* socketMethod()
{
    static const BioMethodPointer method = []
    {
        BioMethodPointer made(BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket"));
        BIO_meth_set_write(made.get(), writeToSocket);
        BIO_meth_set_read(made.get(), readFromSocket);
        BIO_meth_set_ctrl(made.get(), controlSocket);
        return made;
    }();
    return method.get();
}

} // namespace

struct TlsIdentity::Context
{
    ContextPointer context = makeContext(TLS_server_method());
    std::string key;

    // Uses the certificate and its private key. Returns false if they don't belong together.
    bool take(X509* certificate, EVP_PKEY* privateKey)
    {
        key = fingerprint(certificate);
        return SSL_CTX_use_certificate(context.get(), certificate) == 1 &&
               SSL_CTX_use_PrivateKey(context.get(), privateKey) == 1;
    }
};

std::optional<TlsIdentity> TlsIdentity::openOrMake(const std::string& file)
{
    KeyPointer key;
    CertificatePointer certificate;
    if (const BioPointer existing(BIO_new_file(file.c_str(), "r")); existing)
    {
        key.reset(PEM_read_bio_PrivateKey(existing.get(), nullptr, nullptr, nullptr));
        certificate.reset(PEM_read_bio_X509(existing.get(), nullptr, nullptr, nullptr));
    }
    else if (access(file.c_str(), F_OK) != 0 && errno == ENOENT)
    {
        key.reset(EVP_EC_gen("P-256"));
        certificate = signCertificate(key.get());
        const BioPointer text(BIO_new(BIO_s_mem()));
        PEM_write_bio_PrivateKey(text.get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr);
        PEM_write_bio_X509(text.get(), certificate.get());
        char* start = nullptr;
        const long size = BIO_get_mem_data(text.get(), &start);
        if (size <= 0 || !writePrivately(file, {start, std::size_t(size)}))
            key.reset();
    }
    const auto context = std::make_shared<Context>();
    const bool usable = key && certificate && context->take(certificate.get(), key.get());
    ERR_clear_error();
    return usable ? std::optional(TlsIdentity(context)) : std::nullopt;
}

TlsIdentity TlsIdentity::temporary()
{
    const KeyPointer key(EVP_EC_gen("P-256"));
    const auto context = std::make_shared<Context>();
    context->take(signCertificate(key.get()).get(), key.get());
    return TlsIdentity(context);
}

std::string TlsIdentity::key() const
{
    return m_context->key;
}

struct TlsSocket::Stream : SocketEnd
{
    SslPointer ssl;
    bool established = false;
    int ended = 0; // the SocketResult that every further call returns, or 0

    Stream(Socket connected, SSL_CTX* context) : SocketEnd{std::move(connected)}, ssl(SSL_new(context))
    {
        BIO* const bio = BIO_new(socketMethod());
        BIO_set_data(bio, static_cast<SocketEnd*>(this));
        BIO_set_init(bio, 1);
        SSL_set_bio(ssl.get(), bio, bio);
        SSL_set_msg_callback(ssl.get(), countKeyUpdates);
        SSL_set_msg_callback_arg(ssl.get(), static_cast<SocketEnd*>(this));
    }

    // Calls one of the library's functions. Returns the number of bytes or a SocketResult.
    template<class Function, class... Arguments>
    int run(Function function, Arguments... arguments)
    {
        if (ended)
            return ended;
        // Otherwise errors that other streams left on this thread would count as this stream's.
        ERR_clear_error();
        const int result = function(ssl.get(), arguments...);
        if (result > 0)
            return result;
        switch (SSL_get_error(ssl.get(), result))
        {
        case SSL_ERROR_WANT_READ:
        case SSL_ERROR_WANT_WRITE:
            return kSocketNothing;
        case SSL_ERROR_ZERO_RETURN:
            ended = kSocketClosed;
            break;
        default:
            ended = error ? error : kSocketFailed;
        }
        ERR_clear_error();
        return ended;
    }
};

TlsSocket::TlsSocket() = default;
TlsSocket::TlsSocket(TlsSocket&& other) noexcept = default;

TlsSocket& TlsSocket::operator=(TlsSocket&& other) noexcept
{
    std::swap(m_stream, other.m_stream);
    return *this;
}

TlsSocket::TlsSocket(Socket connected)
    : m_stream(std::make_unique<Stream>(std::move(connected), clientContext()))
{
    SSL_set_connect_state(m_stream->ssl.get());
}

TlsSocket::TlsSocket(Socket accepted, const TlsIdentity& identity)
    : m_stream(std::make_unique<Stream>(std::move(accepted), identity.m_context->context.get()))
{
    SSL_set_accept_state(m_stream->ssl.get());
}

TlsSocket::~TlsSocket()
{
    if (m_stream && m_stream->established)
        m_stream->run(SSL_shutdown);
}

int TlsSocket::handshake()
{
    const int result = m_stream->run(SSL_do_handshake);
    m_stream->established = m_stream->established || result == 1;
    return result;
}

std::string TlsSocket::peerKey() const
{
    const X509* const certificate =
        m_stream->established ? SSL_get0_peer_certificate(m_stream->ssl.get()) : nullptr;
    return certificate ? fingerprint(certificate) : std::string();
}

int TlsSocket::send(std::span<const std::byte> data)
{
    // Without this check the library would finish the handshake by itself and send the data, before the
    // caller has compared the other end's key.
    if (!m_stream->established)
        return kSocketNotConnected;
    return data.empty() ? 0
                        : m_stream->run(SSL_write, static_cast<const void*>(data.data()), int(data.size()));
}

int TlsSocket::receive(std::span<std::byte> buffer)
{
    if (!m_stream->established)
        return kSocketNotConnected;
    return buffer.empty() ? 0
                          : m_stream->run(SSL_read, static_cast<void*>(buffer.data()), int(buffer.size()));
}

bool TlsSocket::waitsToSend() const
{
    return SSL_want_write(m_stream->ssl.get());
}

const Socket& TlsSocket::socket() const
{
    return m_stream->socket;
}
