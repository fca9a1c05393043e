import { Table2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '#core/ui/cn.ts'

const messages = [
  'Opening the workbook…',
  'Laying out the columns…',
  'Bringing in the rows…',
  'Working out the formulas…',
]

/** Covers the window until the workbook is there. What comes at once never shows it. */
export function SheetLoadingOverlay({ visible }: { visible: boolean }) {
  const [message, setMessage] = useState(0)
  const [share, setShare] = useState(5)
  useEffect(() => {
    if (!visible) return
    const next = setInterval(() => setMessage((now) => (now + 1) % messages.length), 2200)
    const grow = setInterval(
      () => setShare((now) => Math.min(now + 2 + Math.random() * 8, 92)),
      800,
    )
    return () => {
      clearInterval(next)
      clearInterval(grow)
      setMessage(0)
      setShare(5)
    }
  }, [visible])
  return (
    <div
      role="status"
      aria-hidden={!visible}
      className={cn(
        'absolute inset-0 z-20 grid place-content-center justify-items-center gap-3 bg-card transition-opacity duration-300',
        visible ? 'animate-appear-late' : 'pointer-events-none opacity-0',
      )}
    >
      {visible && (
        <>
          <Table2 aria-hidden className="size-8 text-primary" />
          <p className="text-muted-foreground">{messages[message]}</p>
          <div aria-hidden className="h-1 w-48 overflow-hidden rounded-full bg-accent">
            <div
              className="h-full bg-primary-fill transition-[width] duration-500"
              style={{ width: `${share}%` }}
            />
          </div>
        </>
      )}
    </div>
  )
}
