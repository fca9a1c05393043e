import type { RefObject } from 'react'
import { Button } from '../ui/Button.tsx'
import { putText, type TextField } from '../ui/putText.ts'
import { toast } from '../ui/toast.tsx'

interface FieldAnswerProps {
  field: RefObject<TextField | null>
  /** What stood in the field when the model read it: the call's `asked`. */
  read: string
  answer: string
  /** The answer is taken over, or nobody wants it. */
  onClose: () => void
}

/** As a field gives its text back. */
const plain = (text: string) => text.replace(/\r\n?/g, '\n')

/**
 * What a model has written for a plain field, shown before it goes there. It takes the place of what the model read,
 * and of nothing else: what somebody wrote meanwhile stays. Rich texts have `putAnswer`.
 */
export function FieldAnswer({ field, read, answer, onClose }: FieldAnswerProps) {
  const take = (isInstead: boolean) => {
    const { current } = field
    if (!current) return
    const { value } = current
    if (isInstead && value !== plain(read)) {
      toast.error('This text has changed meanwhile', {
        description: 'Insert the answer below it instead.',
      })
      return
    }
    const end = value.length
    const gap = value.trim() ? '\n\n' : ''
    if (isInstead) putText(current, answer, { from: 0, to: end })
    else putText(current, gap + answer, { from: end, to: end })
    onClose()
  }
  return (
    <section
      aria-label="Suggested text"
      className="flex flex-col gap-2 rounded-lg border bg-card p-2.5"
    >
      <p dir="auto" className="max-h-64 overflow-y-auto whitespace-pre-wrap">
        {answer}
      </p>
      <div className="flex flex-wrap gap-1.5">
        <Button size="sm" onClick={() => take(true)}>
          Replace
        </Button>
        <Button size="sm" variant="outline" onClick={() => take(false)}>
          Insert below
        </Button>
        <Button size="sm" variant="ghost" onClick={onClose}>
          Discard
        </Button>
      </div>
    </section>
  )
}
