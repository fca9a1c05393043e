import { Copy } from 'lucide-react'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'

/** A key, a secret or an address to take along. */
export const CopyField = ({ label, value }: { label: string; value: string }) => (
  <span className="flex items-center gap-2">
    <code className="min-w-0 flex-1 select-all break-all font-mono text-foreground text-xs">
      {value}
    </code>
    <IconButton type="button" icon={Copy} label={`Copy ${label}`} onClick={() => copyText(value)} />
  </span>
)
