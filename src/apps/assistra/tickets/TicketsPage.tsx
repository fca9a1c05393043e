import { MessagesSquare } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { TicketList } from './TicketList.tsx'
import { TicketView } from './TicketView.tsx'

/** The tickets, and the one that is open beside them; in a narrow window in its place. */
export default function TicketsPage() {
  const { detail, open } = useFrame()
  const [place, setPlace] = useState<HTMLDivElement | null>(null)
  const isNarrow = useWidth(place) < 720
  const openTicket = (id: string) => open(`tickets/${id}`)
  return (
    <div ref={setPlace} className="flex h-full min-h-0 border-t">
      {/* It stays while a ticket covers it, with its scroll place and selection. */}
      <div
        className={cn(
          'flex min-h-0 flex-col',
          isNarrow ? 'w-full' : 'w-[22.5rem] shrink-0 border-r',
          isNarrow && detail && 'hidden',
        )}
      >
        <TicketList openId={detail} onOpen={openTicket} />
      </div>
      {detail ? (
        <TicketView
          key={detail}
          id={detail}
          onBack={isNarrow ? () => open('tickets') : undefined}
        />
      ) : (
        !isNarrow && (
          <div className="flex flex-1 flex-col items-center justify-center gap-2 text-muted-foreground">
            <MessagesSquare aria-hidden className="size-8 opacity-40" />
            <p>Choose a ticket to read and answer it.</p>
          </div>
        )
      )}
    </div>
  )
}
