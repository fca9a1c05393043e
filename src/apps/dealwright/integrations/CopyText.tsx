/*
 * Shows a text that a click selects whole, with a button that copies it to the clipboard.
 */
import { Copy } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { toast } from '#core/ui/toast.tsx'

/** A text that people paste elsewhere. */
export const CopyText = ({ label, value }: { label: string; value: string }) => (
  <span className="flex items-center gap-2">
    <code className="min-w-0 flex-1 select-all break-all rounded-md bg-accent px-2 py-1 font-mono text-foreground text-xs">
      {value}
    </code>
    <IconButton
      icon={Copy}
      size="icon-sm"
      label={`Copy ${label}`}
      onClick={async () => {
        // Awaited before the toast: if the browser refuses the clipboard, this throws and nobody
        // is told that the text was copied.
        await navigator.clipboard.writeText(value)
        toast.success('Copied')
      }}
    />
  </span>
)
