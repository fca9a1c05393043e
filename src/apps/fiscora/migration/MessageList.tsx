import { cn } from '#core/ui/cn.ts'

interface MessageListProps {
  messages: readonly string[]
  tone: 'warning' | 'destructive' | 'neutral'
  most?: number
}

const inks = {
  warning: 'text-warning',
  destructive: 'text-destructive',
  neutral: 'text-muted-foreground',
}

/** Reasons, one below the other; of a long list the first ones. */
export function MessageList({ messages, tone, most = 5 }: MessageListProps) {
  if (messages.length === 0) return null
  return (
    <ul className={cn('flex flex-col gap-0.5 text-xs', inks[tone])}>
      {messages.slice(0, most).map((message, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two rows may fail for the same reason, and the list only changes as a whole.
        <li key={index}>{message}</li>
      ))}
      {messages.length > most && <li>…and {messages.length - most} more</li>}
    </ul>
  )
}
