import {
  FileSignature,
  Handshake,
  LayoutTemplate,
  Mail,
  ReceiptText,
  ScrollText,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'

const tiles: { name: string; template?: string; icon: Icon; look: string }[] = [
  {
    name: 'Contract',
    template: 'services-agreement',
    icon: FileSignature,
    look: 'from-blue-500/15 text-blue-600 dark:text-blue-400',
  },
  {
    name: 'Proposal',
    template: 'proposal',
    icon: Handshake,
    look: 'from-violet-500/15 text-violet-600 dark:text-violet-400',
  },
  {
    name: 'NDA',
    template: 'mutual-nda',
    icon: ScrollText,
    look: 'from-amber-500/15 text-amber-700 dark:text-amber-400',
  },
  {
    name: 'Quote',
    template: 'quote',
    icon: ReceiptText,
    look: 'from-emerald-500/15 text-emerald-700 dark:text-emerald-400',
  },
  {
    name: 'Letter',
    template: 'offer-letter',
    icon: Mail,
    look: 'from-rose-500/15 text-rose-600 dark:text-rose-400',
  },
  { name: 'All templates', icon: LayoutTemplate, look: 'from-slate-500/15 text-muted-foreground' },
]

/** The ways in which most documents begin: each opens the library at a template of its kind. */
export function QuickStartGrid({
  onOpenTemplateLibrary,
}: {
  onOpenTemplateLibrary: (template?: string) => void
}) {
  return (
    <section className="animate-appear [animation-delay:200ms]">
      <h2 className="mb-2 font-medium text-muted-foreground text-xs">Quick Start</h2>
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-6">
        {tiles.map(({ name, template, icon: Glyph, look }) => (
          <button
            key={name}
            type="button"
            onClick={() => onOpenTemplateLibrary(template)}
            className={`flex items-center gap-2.5 rounded-lg border bg-linear-to-br to-transparent px-3 py-2.5 text-left transition-colors hover:border-input ${look}`}
          >
            <Glyph aria-hidden className="size-4 shrink-0" />
            <span className="truncate font-medium text-foreground">{name}</span>
          </button>
        ))}
      </div>
    </section>
  )
}
