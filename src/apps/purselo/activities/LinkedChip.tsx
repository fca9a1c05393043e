import { Link, UserRound } from 'lucide-react'

const icons = { deal: Link, person: UserRound }

/** To whom or what an activity belongs. */
export function LinkedChip({ kind, children }: { kind: keyof typeof icons; children: string }) {
  const Icon = icons[kind]
  return (
    <span className="inline-flex h-5 max-w-48 items-center gap-1 rounded-sm bg-accent px-1.5 text-xs">
      <Icon aria-hidden className="size-3 shrink-0" />
      <span className="truncate">{children}</span>
    </span>
  )
}
