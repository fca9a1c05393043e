import { Quote } from 'lucide-react'
import { type RefObject, useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'

interface QuoteSelectionBubbleProps {
  /** The mails, within which it stands. */
  containerRef: RefObject<HTMLElement | null>
  onQuoteReply: (quoted: string) => void
}

const shortest = 5
/** Half of the bubble, so that it doesn't leave the mails at their sides. */
const room = 80

/** Each line as mail programs mark what somebody else wrote. */
export const quoted = (text: string): string =>
  text
    .split(/\r?\n/)
    .map((line) => `> ${line}`)
    .join('\n')

/** Above text that somebody selected in a mail: puts it into their answer. */
export function QuoteSelectionBubble({ containerRef, onQuoteReply }: QuoteSelectionBubbleProps) {
  const { t } = useMailLocale()
  const [selected, setSelected] = useState<{
    text: string
    x: number
    y: number
    clear: () => void
  }>()
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = ({ target }: Event) => {
      clearTimeout(timer)
      // A mail has a page of its own, with a selection of its own.
      const frame = target instanceof HTMLIFrameElement ? target : undefined
      const find = () => {
        const selection = (frame?.contentDocument ?? document).getSelection()
        return selection && !selection.isCollapsed && selection.rangeCount > 0
          ? selection
          : undefined
      }
      const selection = find()
      const container = containerRef.current
      if (!selection || !container) {
        // A press on selected text takes the selection away only after it.
        timer = setTimeout(() => {
          if (!find()) setSelected(undefined)
        }, 150)
        return
      }
      const text = selection.toString().trim()
      const range = selection.getRangeAt(0)
      if (text.length < shortest) return
      // Three clicks select a paragraph up to the beginning of what follows it, which may stand outside.
      const isWithin = frame
        ? container.contains(frame)
        : container.contains(range.startContainer) &&
          (range.endOffset === 0 || container.contains(range.endContainer))
      if (!isWithin) return
      const around = container.getBoundingClientRect()
      const page = frame?.getBoundingClientRect() ?? { left: 0, top: 0 }
      const box = range.getBoundingClientRect()
      const middle = page.left + box.left + box.width / 2 - around.left
      setSelected({
        text,
        x: Math.max(room, Math.min(middle, around.width - room)),
        y: page.top + box.top - around.top - 8,
        clear: () => selection.removeAllRanges(),
      })
    }
    document.addEventListener('mouseup', look)
    return () => {
      document.removeEventListener('mouseup', look)
      clearTimeout(timer)
    }
  }, [containerRef])
  if (!selected) return null
  return (
    <div
      className="absolute z-10 -translate-x-1/2 -translate-y-full drop-shadow-md"
      style={{ left: selected.x, top: selected.y }}
    >
      <Button
        size="sm"
        // The text stays selected while it is pressed.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => {
          onQuoteReply(quoted(selected.text))
          setSelected(undefined)
          selected.clear()
        }}
      >
        <Quote aria-hidden />
        {t('quoteSelection.quoteAndReply')}
      </Button>
      <span
        aria-hidden
        className="absolute -bottom-1 left-1/2 size-2 -translate-x-1/2 rotate-45 bg-primary"
      />
    </div>
  )
}
