// What stands on the stage. A display object is a place in the tree, with a name and a matrix, which scripts
// may hold on to; its instance is what is shown there now. Loading a movie into it changes the instance only.
#pragma once

#include "kiv/host/requests.h"
#include "kiv/value/members.h"

#include <memory>
#include <optional>

struct KivDisplayObject;
using KivDisplayPtr = KivPtr<KivDisplayObject>;
using KivDisplayList = KivVector<KivDisplayPtr>; // the lowest depth first

struct KivInstance : KivHosted
{
    const KivCharacter* character = nullptr;
    std::int32_t clipDepth = -1; // not negative: a mask for what lies above it up to this depth
    std::int32_t placedAt = -1;  // the parent's frame
    float ratio = 0;             // of a morph

    virtual ~KivInstance() = default;
    const KivMovie& movie() const { return *character->movie; }
};

struct KivContainer : KivInstance
{
    KivDisplayList children;
    std::uint32_t handlers = 0; // the events for which a script has stored a function
};

struct KivSprite : KivContainer
{
    KivMemberTable members;
    std::int32_t frame = -1; // before its first tick
    bool playing = true, newlyPlaced = true;
    std::optional<bool> customControl; // decided when it is first drawn
    const KivClipActions* clipActions = nullptr;

    const KivFrameList& timeline() const
    {
        return reinterpret_cast<const KivSpriteRecord*>(character)->timeline;
    }
    std::int32_t frameCount() const { return timeline().frames.count; }
};

struct KivClip : KivSprite
{
    std::uint32_t time = 0; // milliseconds that no frame has used yet
    KivObjectPtr request;
};

struct KivButton : KivContainer
{
    std::uint32_t state = KivButtonState::kNew;

    const KivButtonRecord& record() const { return *character->as<KivButtonRecord>(); }
};

struct KivTextField : KivInstance
{
    KivMemberTable members;
    KivStringPtr text;
    KivStringPtr variable, variableText; // what it is bound to, and what that held at the last look
    KivStringPtr builtText;              // null: the host's text must be made anew
    void* hostText = nullptr;
    std::uint32_t colour = 0;
    int maxScroll = 1, scroll = 0;

    ~KivTextField() override { dropHostText(); }
    const KivEditTextRecord& record() const { return *character->as<KivEditTextRecord>(); }
    void dropHostText();
};

// Matrix and colour as scripts see them. Once it exists, the timeline no longer moves the object.
struct KivPropertyCache : KivHosted
{
    float x, y, xScale, yScale; // pixels, per cent
    float rotation;             // degrees
    float alpha;                // per cent
    float red, green, blue;     // added, 0 to 255
    float visible = 1;
};

struct KivDisplayObject : KivValue
{
    const KivDisplayPtr parent; // null for a level
    const std::int32_t depth;
    const std::int32_t nesting;   // 0 for a level
    std::uint32_t generation = 0; // counts its instances
    KivStringPtr name;
    KivMatrix matrix;
    KivColourTransform colour;
    std::unique_ptr<KivPropertyCache> properties;
    std::unique_ptr<KivInstance> instance; // null while its type is `level`

    KivDisplayObject(KivDisplayObject* itsParent, std::int32_t itsDepth);
    ~KivDisplayObject();
    static bool isOne(const KivValue& value) { return value.isAmong(KivType::shape, KivType::level); }
    static std::size_t howMany(); // exist

    // Each null when it shows something else.
    KivSprite* sprite() const
    {
        return instanceIf<KivSprite>(type == KivType::sprite || type == KivType::clip);
    }
    KivClip* clip() const { return instanceIf<KivClip>(type == KivType::clip); }
    KivButton* button() const { return instanceIf<KivButton>(type == KivType::button); }
    KivContainer* container() const { return instanceIf<KivContainer>(sprite() || button()); }
    KivTextField* textField() const { return instanceIf<KivTextField>(type == KivType::textField); }

private:
    template<class Instance>
    Instance* instanceIf(bool fits) const
    {
        return fits ? static_cast<Instance*>(instance.get()) : nullptr;
    }
};

// A display object as long as it shows what it showed when this was made. Code that waits to run on it, in
// the ring or in a function, runs only while that lasts: no longer is its movie sure to be in memory.
class KivScope
{
public:
    KivScope() = default;
    explicit KivScope(KivDisplayObject& object)
        : m_object(object.instance ? &object : nullptr), m_generation(object.generation)
    {
    }
    KivDisplayObject* get() const
    {
        return m_object && m_object->generation == m_generation ? m_object.get() : nullptr;
    }

private:
    KivDisplayPtr m_object;
    std::uint32_t m_generation = 0;
};

enum class KivPathForm
{
    slashes, // "/menu/item", "_level2/menu"
    dots     // "_level0.menu.item"
};
// What has no name on the way gets one: "instance" and its depth.
KivString KivGetTargetPath(KivDisplayObject& object, KivPathForm form);

// Also makes it the member of that name in its parent.
void KivSetName(KivDisplayObject& object, KivStringPtr name);
void KivDropName(KivDisplayObject& object); // from its parent's members
