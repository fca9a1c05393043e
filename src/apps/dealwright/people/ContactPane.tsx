/*
 * Shows one contact in a side pane: ways to reach them, a relationship score, email figures, deals
 * and interactions. The deals are picked from the CRM's records with `buyerOf`, and the activities
 * are then found through those deals. Both lists feed the score and the sections further down. The
 * email figures come from a query of their own and appear once it has answered.
 */
import { useQuery } from '@tanstack/react-query'
import { Building2, Mail, Pencil, Phone, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { SidePane } from '#core/frame/SidePane.tsx'
import { Avatar } from '#core/ui/Avatar.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { counted, writeShortDay } from '#core/ui/notation.ts'
import { Ring } from '#core/ui/Ring.tsx'
import { dayOf } from '#lib/day.ts'
import { type Contact, sumOf } from '#lib/deals/deal.ts'
import { scoreContactRelationship } from '#lib/deals/health.ts'
import { ActivityRows } from '../parts/ActivityRows.tsx'
import { AddContactDialog } from '../parts/AddContactDialog.tsx'
import { DealRows } from '../parts/DealRows.tsx'
import { contactMail } from '../parts/emailSends.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { buyerOf } from './contactFigures.ts'

interface ContactPaneProps {
  contact: Contact
  /**
   * Also handed to the deal and activity rows as `onOpen`, so that opening one of them closes this
   * pane.
   */
  onClose: () => void
}

/**
 * One color for each label that the score can bear; the ring looks its own up by `label`.
 */
const colors = { Hot: '#ef4444', Warm: '#f59e0b', Cool: '#3b82f6', Cold: '#94a3b8' }

/** One person: how close they are, what they buy, and what was said. */
export function ContactPane({ contact, onClose }: ContactPaneProps) {
  // Kept whole as well, because `deals` and `activities` below are names for this contact's share
  // of the lists in it.
  const crm = useCrm()
  const { canEdit, workspaceId, amountOf, deleteContacts } = crm
  const money = useMoney()
  const [isEditing, setEditing] = useState(false)
  // Undefined until the query has answered, and the email section stays away until then, as it
  // does when nothing was sent. A rate that is undefined shows as a dash, while a rate of 0 shows
  // as 0%.
  const mail = useQuery(contactMail(workspaceId, contact)).data
  const { deals, activities } = useMemo(() => {
    // Built from all contacts, not just this one, and once for the whole filter rather than for
    // each deal.
    const ownerOf = buyerOf(crm.contacts)
    const deals = crm.deals.filter((deal) => ownerOf(deal) === contact.id)
    // An activity knows only its deal, so it belongs here if that deal does. The set spares a
    // search through the deals for every activity.
    const ids = new Set(deals.map(({ id }) => id))
    // `filter` has already made a new array, so sorting in place leaves the CRM's own list alone.
    // The latest `scheduledAt` comes first, which matters further down: the pane lists the first
    // 100 activities, while its heading counts them all.
    return {
      deals,
      activities: crm.activities
        .filter(({ dealId }) => ids.has(dealId))
        .sort((a, b) => (a.scheduledAt < b.scheduledAt ? 1 : -1)),
    }
  }, [crm.deals, crm.activities, crm.contacts, contact])
  // Scored from all of the contact's activities, not only the 100 that are listed. The ring takes
  // a fraction, so a score of 72 fills 0.72 of it.
  const { score, label } = scoreContactRelationship(deals, activities)
  // Filtered by `text`, since an empty email would still leave the `href` 'mailto:'. The company
  // has no `href` and is therefore drawn as plain text. The text is also the key of its row.
  const lines = [
    { icon: Mail, text: contact.email, href: `mailto:${contact.email}` },
    { icon: Phone, text: contact.phone, href: `tel:${contact.phone}` },
    { icon: Building2, text: contact.company },
  ].filter(({ text }) => text)

  // Beside each recent email, opens and clicks of 0 become empty strings and are filtered out, so
  // that no separator stands next to nothing. The day is always there.
  return (
    <SidePane
      label={contact.name || contact.email}
      isInset
      onClose={onClose}
      head={
        <>
          <Avatar name={contact.name || contact.email} src={contact.avatarUrl} className="size-9" />
          <h2 className="min-w-0 flex-1 truncate font-semibold">{contact.name || contact.email}</h2>
          {canEdit && (
            <>
              <IconButton icon={Pencil} label="Edit" onClick={() => setEditing(true)} />
              <IconButton
                icon={Trash2}
                label="Delete"
                onClick={() => {
                  // Closes first: in `ContactList` this takes the contact out of the URL, which
                  // would otherwise go on naming one that is deleted.
                  onClose()
                  deleteContacts([contact.id])
                }}
              />
            </>
          )}
        </>
      }
    >
      <ul className="flex flex-col gap-1">
        {lines.map(({ icon: Icon, text, href }) => (
          <li key={text} className="flex items-center gap-2">
            <Icon aria-hidden className="size-4 text-muted-foreground" />
            {href ? (
              <a href={href} className="truncate hover:underline">
                {text}
              </a>
            ) : (
              <span className="truncate">{text}</span>
            )}
          </li>
        ))}
      </ul>
      <div className="flex items-center gap-4">
        <Ring
          label={`Relationship: ${score} of 100`}
          fraction={score / 100}
          size={44}
          color={colors[label]}
        >
          {score}
        </Ring>
        <div>
          <p className="font-medium">{label}</p>
          <p className="text-muted-foreground">
            {money(sumOf(deals, amountOf))} in {counted(deals.length, 'deal')}
          </p>
        </div>
      </div>
      {mail && mail.sent > 0 && (
        <section>
          <h3 className="mb-1 font-medium">Email Engagement</h3>
          <dl className="grid grid-cols-4 gap-2 text-center">
            {(
              [
                ['Sent', mail.sent],
                ['Opened', mail.openRate === undefined ? '—' : `${mail.openRate}%`],
                ['Clicked', mail.clickRate === undefined ? '—' : `${mail.clickRate}%`],
                ['Replies', mail.replied ?? '—'],
              ] as const
            ).map(([name, value]) => (
              <div key={name} className="rounded-md bg-muted py-1.5">
                <dd className="font-semibold tabular-nums">{value}</dd>
                <dt className="text-2xs text-muted-foreground">{name}</dt>
              </div>
            ))}
          </dl>
          <h4 className="mt-3 text-muted-foreground text-xs">
            Recent Emails ({mail.recent.length})
          </h4>
          <ul className="flex flex-col divide-y">
            {mail.recent.map(({ id, subject, sentAt, opens, clicks }) => (
              <li key={id} className="flex items-baseline gap-2 py-1.5">
                <span className="min-w-0 flex-1 truncate">{subject}</span>
                <span className="shrink-0 text-muted-foreground text-xs">
                  {[
                    opens ? counted(opens, 'open') : '',
                    clicks ? counted(clicks, 'click') : '',
                    writeShortDay(dayOf(new Date(sentAt))),
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                </span>
              </li>
            ))}
          </ul>
        </section>
      )}
      <section>
        <h3 className="mb-1 font-medium">Deals ({deals.length})</h3>
        <DealRows onOpen={onClose} deals={deals} empty="No deals with this contact yet." />
      </section>
      <section>
        <h3 className="mb-1 font-medium">All Interactions ({activities.length})</h3>
        <ActivityRows
          onOpen={onClose}
          activities={activities.slice(0, 100)}
          empty="No interactions recorded"
        />
      </section>
      {isEditing && <AddContactDialog contact={contact} onClose={() => setEditing(false)} />}
    </SidePane>
  )
}
