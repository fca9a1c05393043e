import type { LucideIcon, LucideProps } from 'lucide-react'
import * as lineIcons from 'lucide-react'
import { capitalize } from '#lib/text.ts'

const pascalCase = (name: string) => name.split('-').map(capitalize).join('')

/** Brings the whole icon set along: load it on demand. */
export default function AnyIcon({ name, ...props }: Omit<LucideProps, 'ref'> & { name: string }) {
  const Icon = (lineIcons as unknown as Record<string, LucideIcon | undefined>)[pascalCase(name)]
  if (Icon) return <Icon aria-hidden {...props} />
  if (/\p{Emoji}/u.test(name)) return <span className="text-xs leading-none">{name}</span>
  return <span className="inline-block size-4 shrink-0 rounded-full bg-muted-foreground/40" />
}
