/*
 * Sets up and undoes the state of each script run, nested ones included, and lets go of what
 * scripts have made.
 */
#include "kiv/script/context.h"

void KivInterpreterContext::giveUp(std::string_view why)
{
    KivReport(why);
    // Only the end of the outermost run clears the flag, so outside a run it must stay false.
    givenUp = depth != 0;
}

// m_ownSelf holds `self` for the run; the context keeps a bare pointer.
KivInterpreterContext::Run::Run(KivInterpreterContext& context, KivValue& self, KivObject* activation)
    : m_context(context), m_ownSelf(&self), m_self(std::exchange(context.self, &self)),
      m_activation(std::exchange(context.activation, activation)),
      m_floor(std::exchange(context.m_floor, context.m_top))
{
    if (++context.depth > kDeepestCalls)
        context.giveUp("calls lie too deep in each other");
}

KivInterpreterContext::Run::~Run()
{
    // The values go before the floor is restored, since size() counts from the floor of this run.
    m_context.drop(m_context.size());
    m_context.m_floor = m_floor;
    m_context.self = m_self;
    m_context.activation = m_activation;
    if (--m_context.depth == 0)
    {
        m_context.givenUp = false;
        m_context.m_rounds = 0;
    }
}

KivValuePtr KivInterpreterContext::nativeOf(const KivMethod& method)
{
    KivPtr<KivNativeFunction>& native = m_natives[&method];
    if (!native)
        native = new KivNativeFunction(method);
    return native;
}

void KivInterpreterContext::tidy()
{
    registers = {};
    closures.endForgotten();
}

void KivInterpreterContext::releaseAll()
{
    closures.endAll();
    for (const auto& [method, native] : m_natives)
        native->members.Destroy();
    for (const auto& object : {global, math, key})
        object->members.Destroy();
}
