import { Copy } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { toast } from '#core/ui/toast.tsx'

/** A key or a secret to take along. */
export function CopyField({ label, value }: { label: string; value: string }) {
  const copy = async () => {
    await navigator.clipboard.writeText(value)
    toast.success('Copied')
  }
  return (
    <span className="flex items-center gap-2">
      <code className="min-w-0 flex-1 break-all font-mono text-foreground text-xs">{value}</code>
      <IconButton type="button" icon={Copy} label={`Copy ${label}`} onClick={copy} />
    </span>
  )
}
