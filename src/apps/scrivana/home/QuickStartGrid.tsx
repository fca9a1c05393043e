import {
  FileSignature,
  Handshake,
  LayoutTemplate,
  Mail,
  ReceiptText,
  ScrollText,
} from 'lucide-react'

const tiles = [
  {
    name: 'Contract',
    icon: FileSignature,
    look: 'from-blue-500/15 text-blue-600 dark:text-blue-400',
  },
  {
    name: 'Proposal',
    icon: Handshake,
    look: 'from-violet-500/15 text-violet-600 dark:text-violet-400',
  },
  { name: 'NDA', icon: ScrollText, look: 'from-amber-500/15 text-amber-700 dark:text-amber-400' },
  {
    name: 'Quote',
    icon: ReceiptText,
    look: 'from-emerald-500/15 text-emerald-700 dark:text-emerald-400',
  },
  { name: 'Letter', icon: Mail, look: 'from-rose-500/15 text-rose-600 dark:text-rose-400' },
  { name: 'All templates', icon: LayoutTemplate, look: 'from-slate-500/15 text-muted-foreground' },
]

/** The ways in which most documents begin. */
export function QuickStartGrid({ onOpenTemplateLibrary }: { onOpenTemplateLibrary: () => void }) {
  return (
    <section className="animate-appear [animation-delay:200ms]">
      <h2 className="mb-2 font-medium text-muted-foreground text-xs">Quick Start</h2>
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-6">
        {tiles.map(({ name, icon: Icon, look }) => (
          <button
            key={name}
            type="button"
            onClick={onOpenTemplateLibrary}
            className={`flex items-center gap-2.5 rounded-lg border bg-linear-to-br to-transparent px-3 py-2.5 text-left transition-colors hover:border-input ${look}`}
          >
            <Icon aria-hidden className="size-4 shrink-0" />
            <span className="truncate font-medium text-foreground">{name}</span>
          </button>
        ))}
      </div>
    </section>
  )
}
