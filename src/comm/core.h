// The heart of a linked match. Every machine plays the whole match, so only what people press travels: each
// machine hands over one input record for every step, a frame joins the records of all machines, and every
// machine steps on the same frames.
//
// A game has one host, machine 0, and up to three guests. In a client-server game the host joins the frames
// and sends them out; two machines may also send each other their records and both join them (peers).
//
// The timer thread calls tick(), which moves the packets. Everything else belongs to the main thread. An
// operation that waits for other machines runs the periodic tasks meanwhile.
#pragma once

#include "comm/link_slots.h"
#include "comm/packet.h"
#include "system/timer.h"

#include <deque>
#include <optional>
#include <vector>

namespace Comm
{

constexpr int kHostId = 0;

enum class Mode
{
    none,
    modem, // peers over the telephone
    clientServer,
    peers
};

// A message from another machine or, of a broadcast, this one's own.
struct INFO
{
    int sender = 0;
    bool reliable = false;
    std::uint16_t checksum = 0;
    std::size_t length = 0; // becomes the length of `data` when the last piece has arrived
    std::vector<std::byte> data;
};

// One machine of the game as this one sees it.
struct MACHINE
{
    enum class State
    {
        absent,
        pending, // linked, but not admitted to the game yet
        active
    };
    State state = State::absent;
    int slot = 0;       // of its link
    bool ready = false; // has no more packets on their way (see synchronise())
    int barrier = 0;    // the last one that it has reached
    PacketList records; // that wait for the next frame
    // How many fewer of them wait than of this machine's own, on average. The other machine is told in whole
    // numbers; what they leave out is added to the next one.
    float behind = 0, behindToSend = 0;
    // Until this time, its questions and markers use up the turns in which others could send.
    std::uint32_t busyUntil = 0;
    std::optional<INFO> pending; // a message of which pieces are missing
    bool sentDamage = false;     // which is reported once
};

struct Frame
{
    InputFrame input{};
    std::uint8_t presentMask = 0; // who takes part from this frame on, one bit for each machine
};

// How a link has ended.
struct LinkLoss
{
    int machine;     // the one that left or fell silent
    bool isOwnFault; // this machine's player was in another window for too long or too often
};

// What an operation waits for.
struct Waiting
{
    const char* reason;
    std::uint8_t machines; // those that it waits for, one bit each
    int ticks;             // since it began to wait

    // A silent link has ended by itself by then. So the missing machines still answer while their games stand
    // still, and only a player can end the wait.
    bool isEndless() const { return ticks > (SysComm::kLongestSilence + 1) * TIMER_getfrequency(); }
};

// Sum of these.
enum Status : int
{
    kStrayBarrier = 0x01, // another machine with this one's number has reported a barrier
    kOutOfSync = 0x02,
    kAloneAgain = 0x08, // the last other machine has gone
    kPoolEmpty = 0x10   // all packets were in use, so one was lost
};

class Core
{
public:
    Core();
    ~Core();

    // ---- Connecting

    void setMode(Mode mode) { m_mode = mode; }
    Mode mode() const { return m_mode; }
    void setCreator(bool creator) { m_creator = creator; }
    bool isCreator() const { return m_creator; }
    SysComm& links() { return m_links; }

    void start(); // forgets an earlier game; the links are established afterwards
    void stop();  // ends all links
    bool isStarted() const { return m_started; }
    // Plays on without these machines, one bit each, as if they had left. For a guest, that ends the game.
    void giveUp(std::uint8_t machines);
    // Admits machines whose link has come about. Returns whether any is in the game.
    bool poll();
    // Whether the host of a full game has turned this machine away, before or after its link came about.
    bool isTurnedAway() { return !m_started || m_links.isRefused(); }

    bool isConnected() const { return m_connected; }
    bool isHost() const { return m_id == kHostId; }
    int id() const { return m_id; } // of this machine, also after the others have gone
    std::uint8_t presentMask() const { return std::uint8_t(m_connectedMask | 1 << m_id); }
    int countOthers();
    int countPending();  // machines that are linked but not yet admitted
    int countMachines(); // number of machines in the game, including this one
    bool isPresent(int machine);
    int status() const { return m_status; }
    bool isOutOfSync() const { return m_outOfSync; } // since the last start
    void noteOutOfSync() { m_outOfSync = true; }     // found by a comparison of the game's own
    // The machine by whose fault a link has ended first since the last call of forgetBrokenLink: the one that
    // left or fell silent, or this one if its player was in another window.
    std::optional<int> whoBrokeLink() const;
    void forgetBrokenLink() { m_quitter = kNobody; }
    std::optional<LinkLoss> latestLoss(); // since the program's start; a guest only has a link to the host

    // Both are called on the timer thread with the lock held, so they may only set a flag.
    std::function<void(int machine)> onMachinesLost; // the last one that was there
    std::function<void()> onOutOfSync;
    // Is asked again and again while an operation waits. It may give up the missing machines. False ends all
    // links, because the program ends.
    std::function<bool(const Waiting&)> onWaiting;

    // ---- Frames

    void tick();
    // Sends this machine's input record for the next step. Returns false if it can't be sent now, because
    // messages are waiting for an answer.
    bool sendInput(const MachineBlock& block);
    std::optional<Frame> takeFrame();
    // Returns for which machines the next frame waits, and since when; nothing while frames arrive.
    std::optional<Waiting> findStall();
    // Whether so many frames have arrived that they should be played before this machine sends more input.
    bool hasBacklog();
    // Asked once for every step that is due. True if the step should be left out, without a record, because
    // this machine is ahead of the others. `dueAtOnce` is the number of steps that are due together, which is
    // above 1 after a slow picture.
    bool mustWait(int dueAtOnce = 1);
    // Counts the frames that were played. The checksum must be the same on all machines.
    void advanceFrame(std::uint8_t checksum);
    void pauseOthers(bool paused); // halts or resumes the other machines; only the host may do that
    bool isPausedByHost() const { return m_paused; }
    // While it is off, the host alone joins the frames and waits for nobody's records. All machines call it
    // and go on when everybody has.
    void setExchangeActive(bool active);
    // While set, no record, marker or message is sent. Calls with true and false must pair.
    void setBusy(bool busy);

    // ---- Messages (messages.cpp)

    static constexpr std::size_t kLongestMessage = 0x10000;

    // Returns when every machine's link has taken the message, or false if nobody is there.
    bool sendData(std::span<const std::byte> data);
    std::optional<INFO> takeData();
    // None if the machines that it may come from have all left, one bit each.
    std::optional<INFO> waitData(std::uint8_t senders = 0xFF);
    // All machines get all broadcasts; in a client-server game in the same order.
    bool broadcast(std::span<const std::byte> data);
    std::optional<INFO> takeBroadcast();

    bool sendMarker(std::uint32_t value);
    bool takeMarker(std::uint32_t value); // if the oldest one has this value
    std::uint32_t peekMarker();           // 0 for none
    int markerSender();                   // the machine from which the oldest one comes

    // Returns when all machines have called it, with nothing on its way between them. False if the others
    // have left.
    bool synchronise();
    void resetBarrier();                  // the next meeting point is the second
    std::optional<int> ping(int timeout); // the round trip in ticks
    int sendRate() const;                 // of the messages sent with sendData since the start, in KB/s

private:
    friend struct CoreTest;

    bool isPeerMode() const { return m_mode == Mode::modem || m_mode == Mode::peers; }
    bool joinsAsPeer() const { return isPeerMode() && m_exchangeActive; }
    bool buildsFrames() const { return isHost() || joinsAsPeer(); }
    template<class Use>
    void forActive(Use use);
    template<class Condition>
    bool waitUntil(const char* reason, Condition isMissing);

    void addLink(int slot);
    void removeLink(int slot, bool ownFault);
    void expel(const MACHINE& machine);
    void admit(int id);
    void reset();
    void flush();

    PCKTELEM* takeElement(PacketKind kind, std::span<const std::byte> payload, std::uint8_t flags = 0);
    void release(PCKTELEM* element) { LIST_prepend(m_free, element); }
    void releaseAll(PacketList& list);
    void queue(PCKTELEM* element) { LIST_append(m_sendQueue, element); }
    void sendControl(ControlCode code, std::uint32_t value, std::uint8_t destinations);
    void sendControl(ControlCode code, std::uint32_t value) { sendControl(code, value, m_connectedMask); }

    void checkSync();
    void measureLead();
    bool buildFrame();
    int findMissing();
    PCKTELEM* takeQueued();
    void pump();
    void keep(PCKTELEM* element);
    bool send(PCKTELEM& element);
    void receive(int slot, std::span<const std::byte> bytes);
    void receiveRecord(MACHINE& sender, const Packet& packet);
    void receiveMarker(int sender, Packet packet);
    bool asksTooMuch(int sender);
    void receiveControl(int sender, const Packet& packet);
    void receiveFragment(int sender, const Packet& packet);
    void keepCopy(PacketList& list, const Packet& packet);
    std::optional<INFO> findMessage(bool reliable);
    int framesOfRoundTrip();

    template<class Send>
    bool sendPieces(PacketKind kind, std::span<const std::byte> data, Send sendPiece);
    std::optional<INFO> takeMessage(bool reliable);
    void waitUntilAllReady();
    void resetAtQuietPoint(const std::function<void()>& change = {});

    Lock m_lock; // guards all that follows, except what only the main thread uses
    std::atomic<Mode> m_mode = Mode::none;
    std::atomic<bool> m_creator = false;
    std::atomic<bool> m_started = false;
    std::atomic<bool> m_connected = false;
    std::atomic<bool> m_exchangeActive = true;
    std::atomic<int> m_status = 0;
    static constexpr int kNobody = -1;
    std::atomic<int> m_quitter = kNobody;
    std::optional<LinkLoss> m_latestLoss;
    std::atomic<int> m_id = kHostId;
    bool m_idAssigned = false;
    std::array<MACHINE, kMachines> m_machines; // this one's own record among them
    std::atomic<std::uint8_t> m_connectedMask = 0;
    std::uint8_t m_playingMask = 0;   // the present mask of the latest frame
    std::uint8_t m_missingAtHost = 0; // whose records the next frame still lacks, as the host says
    std::atomic<bool> m_paused = false;

    std::unique_ptr<std::array<PCKTELEM, 1024>> m_pool;
    PacketList m_free, m_sendQueue, m_ready, m_markers;
    std::deque<INFO> m_messages;

    int m_busy = 0; // while not 0, no record, marker or message may be queued
    int m_barrier = 0;
    // The number of this machine's records that wait here for the other one's, minus the other one's that
    // wait for this machine's; and the same difference as the other machine sees it.
    int m_lead = 0, m_peerLead = 0;
    float m_stepsAhead = 0;        // of the others, on average
    std::uint32_t m_lastFrame = 0; // when one was taken, in ticks
    int m_framesInFlight = 0;      // records that haven't come back in a frame
    std::uint8_t m_frame = 0, m_checksum = 0, m_stampFrame = 0, m_stampChecksum = 0;
    std::atomic<bool> m_checksSync = true;
    std::atomic<bool> m_outOfSync = false; // reported already
    std::int64_t m_messageBytes = 0;       // sent with sendData
    std::uint32_t m_messageTicks = 0;      // that this has taken
    std::optional<int> m_pingTicks;
    std::uint32_t m_lastKeepAlive = 0;

    SysComm m_links;
};

} // namespace Comm
