import { cn } from '#core/ui/cn.ts'
import { colorOf, displayNameOf, initialsOf } from './people.ts'

interface MailAvatarProps {
  email: string
  name?: string | null
  className?: string
}

/** Somebody whom we know by their address alone, always in the same colour. */
export const MailAvatar = ({ email, name, className }: MailAvatarProps) => (
  <span
    aria-hidden
    className={cn(
      'grid size-8 shrink-0 place-items-center rounded-full font-medium text-white text-xs',
      className,
    )}
    style={{ background: colorOf(email) }}
  >
    {initialsOf(name || displayNameOf(email))}
  </span>
)
