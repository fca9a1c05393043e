/*
 * Shows two panels: the room's documents as a chosen investor would get them, and the investors
 * who hold a link that works now. Both draw on useRoom and useFundraiseState, which supply the
 * lists for the round in front. The two choices made here are separate: `readerId` only changes
 * the preview, while `asked` opens the dialog that makes, re-dates or ends one investor's link.
 * From that dialog the user can go on to a letter, which the desk opens in its place.
 */
import { useQuery } from '@tanstack/react-query'
import { Link2, LockKeyhole, Mail } from 'lucide-react'
import { useMemo, useState } from 'react'
import { ShareLinkDialog } from '#core/outside/ShareLinkDialog.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { requireName } from '#core/workspaces/nameWorkspace.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { documentCategories } from '#lib/fundraising/room.ts'
import { useDesk } from '../frame/desk.ts'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { accessLooks } from './accessLooks.ts'
import { changeLink, makeLink, type RoomLink, roomAddress, useRoom } from './room.ts'

/**
 * A link without an expiry stays open until it is switched off. One with an expiry needs both:
 * still active, and a moment that lies ahead. A link that expires exactly now counts as closed,
 * because the comparison is strict.
 */
const isOpen = ({ is_active, expires_at }: RoomLink) =>
  is_active && (!expires_at || Date.parse(expires_at) > Date.now())

/** What each investor sees of the data room, and the link by which they open it. */
export default function Portal() {
  const {
    investors,
    openInvestors,
    canEdit,
    isSample,
    activeRound,
    workspaceId = '',
  } = useFundraiseState()
  const { currentWorkspace } = useWorkspace()
  const { documents, links, requests } = useRoom()
  const { ask } = useDesk()
  const write = useNotation()
  // The whole investor is kept, not just the id, because the dialog's title and the letter need
  // the name. Undefined means that no dialog is open.
  const [asked, setAsked] = useState<FundraiseInvestor>()
  // The empty string is the value of the choice "Anybody with a link", so the preview starts with
  // what is meant for everybody.
  const [readerId, setReaderId] = useState('')
  // Turns the list into a lookup by investor, holding open links only, so an investor whose link
  // has ended counts as having none and can be given a new one. Should one investor have two open
  // links, the later one in the list wins, since a Map keeps the last entry for a key.
  const linkOf = useMemo(() => {
    const open = new Map(links.filter(isOpen).map((link) => [link.investor_id, link]))
    return (id: string) => open.get(id)
  }, [links])
  // Whoever said no goes on reading until their link is ended.
  const invited = investors.filter(({ id }) => linkOf(id))
  // Undefined for "Anybody with a link", and also once the chosen investor is no longer among the
  // open ones. The filter below then falls back to documents that are meant for all.
  const reader = openInvestors.find(({ id }) => id === readerId)
  // A document with access level "specific" that allows only investor A shows up for A, but
  // neither for B nor for "Anybody with a link". One with level "all" shows up in every case.
  const shown = documents.filter(
    ({ accessLevel, allowedInvestorIds }) =>
      accessLevel === 'all' || (reader && allowedInvestorIds.includes(reader.id)),
  )
  // Looked up on each render instead of being stored with `asked`. When a link has just been made
  // and the list of links is read again, the open dialog goes from "no link" to that link by
  // itself. Until then roomAddress gets no id, its query stays off, and the address is the empty
  // default.
  const link = asked && linkOf(asked.id)
  const { data: address = '' } = useQuery(roomAddress(link?.id))
  return (
    <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-[3fr_2fr]">
      <Panel
        title="What they see"
        aside={
          <ChoiceInput
            aria-label="As whom"
            className="w-44"
            value={readerId}
            onChange={setReaderId}
            choices={[
              { value: '', label: 'Anybody with a link' },
              ...openInvestors.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        }
      >
        {shown.length === 0 ? (
          <EmptyHint
            icon={LockKeyhole}
            title="Nothing yet"
            hint="What isn’t meant for them isn’t named to them either."
          />
        ) : (
          <ul className="flex flex-col divide-y">
            {shown.map(({ id, name, category, access, fileSize, viewCount, updatedAt }) => {
              // A request belongs to one document and one investor, so a yes to one investor does
              // not change the badge that another sees in the preview. Refused or undecided
              // requests leave it as it is.
              const isGranted = requests.some(
                (one) =>
                  one.document_id === id &&
                  one.investor_id === readerId &&
                  one.status === 'granted',
              )
              // A granted request outranks the document's own setting: one marked "request" shows
              // "Full access" for that reader, and "On request" for the others.
              const look = accessLooks[isGranted ? 'full' : access]
              return (
                <li key={id} className="flex items-center gap-3 py-2 first:pt-0 last:pb-0">
                  <div className="min-w-0 flex-1">
                    <p className="truncate font-medium">{name}</p>
                    <p className="truncate text-muted-foreground text-xs">
                      {[
                        formatFileSize(fileSize),
                        documentCategories[category as keyof typeof documentCategories],
                        write.shortDay(updatedAt),
                        counted(viewCount, 'view'),
                      ].join(' · ')}
                    </p>
                  </div>
                  <Badge tone={look.tone}>{look.label}</Badge>
                </li>
              )
            })}
          </ul>
        )}
      </Panel>
      <Panel title="Who has a link">
        {isSample ? (
          <EmptyHint
            icon={Link2}
            title="Samples aren’t shared"
            hint="In your own round, each investor gets a link of their own."
          />
        ) : (
          <>
            {invited.length === 0 && (
              <EmptyHint
                icon={Link2}
                title="Nobody yet"
                hint="Choose an investor. The link opens what is meant for them, and ends when you say so."
              />
            )}
            <ul className="flex flex-col">
              {invited.map((investor) => {
                // Parts that don't apply are falsy and get filtered out before joining. An
                // investor who said no, never opened the room and has an end date reads "Said no ·
                // Not opened yet · until" and the date.
                const own = linkOf(investor.id)
                return (
                  <InvestorRow
                    key={investor.id}
                    investor={investor}
                    detail={[
                      investor.passedOn && 'Said no',
                      own?.opened_at ? `Opened ${write.date(own.opened_at)}` : 'Not opened yet',
                      own?.expires_at && `until ${write.date(own.expires_at)}`,
                    ]
                      .filter(Boolean)
                      .join(' · ')}
                  >
                    {canEdit && (
                      <Button
                        variant="outline"
                        size="sm"
                        className="relative"
                        onClick={() => setAsked(investor)}
                      >
                        Link
                      </Button>
                    )}
                  </InvestorRow>
                )
              })}
            </ul>
            {canEdit && (
              <ChoiceInput
                aria-label="Make a link for"
                placeholder="Make a link for…"
                value={null}
                onChange={(id) => setAsked(openInvestors.find((one) => one.id === id))}
                choices={openInvestors
                  .filter(({ id }) => !linkOf(id))
                  .map(({ id, name, firm }) => ({
                    value: id,
                    label: firm ? `${name}, ${firm}` : name,
                  }))}
              />
            )}
          </>
        )}
      </Panel>
      {asked && (
        <ShareLinkDialog
          title={`Data room for ${asked.name}`}
          description="Whoever has this link reads what is meant for them. You see what they open."
          link={link && { url: address, expiresAt: link.expires_at }}
          usualDays={90}
          onCreate={async (expires_at) => {
            // The reader's page is headed with the company's name, so a round without one asks for
            // it first. It is awaited: if it throws, makeLink is not reached and no link exists.
            if (!activeRound.details.company) await requireName(currentWorkspace)
            await makeLink({
              workspace_id: workspaceId,
              round_id: activeRound.id,
              investor_id: asked.id,
              expires_at,
            })
          }}
          onExpiry={(expires_at) => changeLink(link?.id ?? '', { expires_at })}
          onRevoke={() => changeLink(link?.id ?? '', { is_active: false })}
          onClose={() => setAsked(undefined)}
          letter={
            <Button
              variant="outline"
              onClick={() => {
                // Closes the link dialog before the letter opens. The `asked` used below is the
                // one this render captured, so its id and name are still there after the state is
                // cleared.
                setAsked(undefined)
                // The first name is whatever stands before the first space: "Ann Lee" is greeted
                // as "Hi Ann,". The double braces around "link" are plain text to the template
                // string, so the letter receives the placeholder and not an address.
                ask({
                  kind: 'letter',
                  investorIds: [asked.id],
                  subject: 'Our data room',
                  body: `Hi ${asked.name.split(' ')[0]},\n\nHere is our data room: {{link}}\n\nPlease ask whatever is open.`,
                })
              }}
            >
              <Mail aria-hidden /> Write to {asked.name.split(' ')[0]}
            </Button>
          }
        />
      )}
    </div>
  )
}
