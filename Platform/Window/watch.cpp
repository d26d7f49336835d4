#include "Platform/Window/watch.h"

#include "Platform/Window/window_p.h"

struct CReadWatch::Impl
{
    std::unique_ptr<QSocketNotifier> notifier;
};

CReadWatch::CReadWatch() : m_impl(std::make_unique<Impl>()) {}

CReadWatch::~CReadWatch()
{
    Stop();
}

void CReadWatch::Start(int descriptor, std::function<void()> ready)
{
    StartToolkit();
    m_impl->notifier = std::make_unique<QSocketNotifier>(descriptor, QSocketNotifier::Read);
    QObject::connect(m_impl->notifier.get(), &QSocketNotifier::activated,
                     [ready = std::move(ready)] { EnterGuarded(ready); });
}

void CReadWatch::Stop()
{
    if (!m_impl->notifier) return;
    m_impl->notifier->setEnabled(false);
    m_impl->notifier.release()->deleteLater(); // it may be the one that is calling
}
