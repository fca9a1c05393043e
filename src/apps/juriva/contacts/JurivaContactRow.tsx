/*
 * Draws one contact as an avatar with name, role badge, company, address and matter count. The
 * role selects the badge from `contactRoles`, and the parent supplies the count, so nothing is
 * fetched here.
 */
import { Building2, type LucideIcon, Mail } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { plural } from '#lib/text.ts'
import { contactRoles, type LegalContact } from './contacts.ts'

interface JurivaContactRowProps {
  contact: LegalContact
  /** Undefined until they are counted. */
  matterCount: number | undefined
}

/** Somebody outside the house: who they are to it, and in how many matters. */
export function JurivaContactRow({ contact, matterCount }: JurivaContactRowProps) {
  const { name, role, company, email } = contact
  // A role without an entry is drawn as a client. The icon is renamed because JSX takes lower-case
  // tags for HTML elements.
  const { label, icon: Icon, tone } = contactRoles[role] ?? contactRoles.client!
  // Company and email are left out when empty, but a count of 0 is still shown, since only
  // undefined hides it.
  return (
    <div className="flex items-start gap-3">
      <Avatar name={name} className="size-10 text-sm" />
      <div className="flex min-w-0 flex-1 flex-col items-start gap-1">
        <p className="max-w-full truncate font-medium">{name}</p>
        <Badge tone={tone}>
          <Icon aria-hidden className="size-3" /> {label}
        </Badge>
        {company && <Line icon={Building2} text={company} />}
        {email && <Line icon={Mail} text={email} />}
        {matterCount !== undefined && (
          <p className="text-muted-foreground text-xs">{plural(matterCount, 'matter')}</p>
        )}
      </div>
    </div>
  )
}

const Line = ({ icon: Icon, text }: { icon: LucideIcon; text: string }) => (
  <p className="flex max-w-full items-center gap-1.5 text-muted-foreground text-xs">
    <Icon aria-hidden className="size-3 shrink-0" />
    <span className="truncate">{text}</span>
  </p>
)
