import { IconByName } from '#core/launcher/IconByName.tsx'
import { cn } from '#core/ui/cn.ts'

/** An emoji or the line icon of a name, as large as its class says. */
export function IconDisplay({ icon, className }: { icon: string; className?: string }) {
  const shape = cn('size-4 shrink-0', className)
  if (/^[a-z][a-z\d-]*$/.test(icon)) return <IconByName name={icon} className={shape} />
  return (
    <span aria-hidden className={cn(shape, '@container grid place-items-center overflow-clip')}>
      <span className="text-[85cqw] leading-none">{icon}</span>
    </span>
  )
}
