import { Sparkles } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { toast } from '#core/ui/toast.tsx'

interface AskFormProps {
  placeholder: string
  button: string
  /** Said when there is nothing to work on. */
  missing: string
  isBusy: boolean
  onAsk: (text: string) => void
  /** Further choices, above the text. */
  children?: ReactNode
}

/** A text to paste in, and the button that hands it to the model. */
export function AskForm({ placeholder, button, missing, isBusy, onAsk, children }: AskFormProps) {
  const [text, setText] = useState('')
  return (
    <form
      className="flex flex-col items-start gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        if (text.trim()) onAsk(text)
        else toast.error(missing)
      }}
    >
      {children}
      <Textarea
        rows={7}
        aria-label={placeholder}
        placeholder={placeholder}
        value={text}
        maxLength={200_000}
        onChange={({ target }) => setText(target.value)}
      />
      <Button type="submit" busy={isBusy} disabled={isBusy}>
        <Sparkles aria-hidden /> {button}
      </Button>
    </form>
  )
}

interface FoundProps {
  title: string
  children: ReactNode
}

/** One part of what the model found. */
export const Found = ({ title, children }: FoundProps) => (
  <section className="animate-appear rounded-lg border p-3">
    <h3 className="mb-1 font-medium">{title}</h3>
    {children}
  </section>
)

export const FoundList = ({ title, items }: { title: string; items: readonly string[] }) =>
  items.length > 0 && (
    <Found title={title}>
      <ul className="list-disc pl-5">
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </Found>
  )
