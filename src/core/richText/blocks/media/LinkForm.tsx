import { Link } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'

interface LinkFormProps {
  label: string
  placeholder?: string
  /** What it does: "Embed". */
  action: string
  /** False keeps what was typed. */
  onLink: (address: string) => boolean
}

/** One line for an address, within a node of a text. */
export function LinkForm({ label, placeholder = 'https://', action, onLink }: LinkFormProps) {
  const [typed, setTyped] = useState('')
  const apply = () => {
    if (onLink(typed)) setTyped('')
  }
  return (
    <span className="flex min-w-0 flex-1 basis-60 gap-1.5">
      <Input
        type="url"
        aria-label={label}
        placeholder={placeholder}
        value={typed}
        onValueChange={setTyped}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          event.preventDefault()
          apply()
        }}
        className="h-7 text-xs"
      />
      <Button variant="outline" size="sm" disabled={!typed.trim()} onClick={apply}>
        <Link aria-hidden /> {action}
      </Button>
    </span>
  )
}
