import { Wifi, WifiOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '#core/ui/cn.ts'

/** Whether there is a connection, and whether one came back within the last seconds. */
function useOnlineStatus() {
  const [isOnline, setOnline] = useState(() => navigator.onLine)
  const [wasOffline, setWasOffline] = useState(false)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const goOffline = () => setOnline(false)
    const comeBack = () => {
      setOnline(true)
      if (!navigator.onLine) return
      setWasOffline(true)
      clearTimeout(timer)
      timer = setTimeout(() => setWasOffline(false), 5000)
    }
    addEventListener('offline', goOffline)
    addEventListener('online', comeBack)
    return () => {
      clearTimeout(timer)
      removeEventListener('offline', goOffline)
      removeEventListener('online', comeBack)
    }
  }, [])
  return { isOnline, wasOffline }
}

/** Says at the window's edge that work goes on without a connection, and that it is sent once there is one again. */
export function OfflineBanner() {
  const { isOnline, wasOffline } = useOnlineStatus()
  if (isOnline && !wasOffline) return null
  const Icon = isOnline ? Wifi : WifiOff
  return (
    <div
      role="status"
      className={cn(
        // Small and out of the pointer's way: what stands at the window's edge works without a connection, too.
        'pointer-events-none fixed inset-x-0 bottom-3 z-40 mx-auto flex w-fit animate-rise items-center gap-2 rounded-full border bg-popover px-3 py-1.5 font-medium text-xs shadow-popover max-md:bottom-20',
        isOnline ? 'text-success' : 'text-warning',
      )}
    >
      <Icon aria-hidden className="size-3.5" />
      {isOnline
        ? 'Back online — syncing changes'
        : "You're offline — changes will sync when reconnected"}
    </div>
  )
}
