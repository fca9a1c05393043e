/*
 * Offers a quick jump to a team by typing, arrow keys or pointer. Recently opened ids from the
 * device record come first while the search is blank; typing replaces them with a single list of
 * matches. Both groups are joined into one list, and a single index into it is what the arrows
 * move, the pointer sets and Enter chooses. Choosing calls onChoose and then onClose; what happens
 * with the team is up to the caller.
 */
import { Clock, SearchX } from 'lucide-react'
import { useState } from 'react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { plural } from '#lib/text.ts'
import type { OrganizationState, OrgTeam } from '../records/organization.ts'
import { recentTeams } from './recentTeams.ts'

interface TeamSwitcherProps {
  state: OrganizationState
  onChoose: (team: OrgTeam) => void
  onClose: () => void
}

/** Finds a team by a word, those opened last first. */
export function TeamSwitcher({ state, onChoose, onClose }: TeamSwitcherProps) {
  const { teams, teamMemberCounts } = state
  const recentIds = useDeviceRecord(recentTeams)
  const [search, setSearch] = useState('')
  // Index into listed, not into a single group. It must go back to 0 whenever the search changes,
  // since the list beneath it changes too.
  const [at, setAt] = useState(0)
  const word = search.trim().toLowerCase()
  // The line break between the two texts keeps a word from matching across the seam: "opss" does
  // not find a team named Ops whose description begins with Sales. A blank word is contained in
  // every string, so all teams match.
  const matches = teams.filter(({ name, description }) =>
    `${name}\n${description ?? ''}`.toLowerCase().includes(word),
  )
  // Keeps the order of the stored ids. An id without a team here yields an empty array, which
  // flatMap drops, so deleted teams or those of another organization leave no gap.
  const recent = word ? [] : recentIds.flatMap((id) => teams.find((team) => team.id === id) ?? [])
  const others = matches.filter((team) => !recent.includes(team))
  // Must follow the order in which the groups are rendered below, or the highlighted row and the
  // one that Enter picks would differ.
  const listed = [...recent, ...others]

  const choose = (team: OrgTeam | undefined) => {
    if (!team) return
    onChoose(team)
    onClose()
  }
  // The from argument is the number of rows before the group, which turns a local position into an
  // index of listed. With two recent teams the first row of the second group is 2 + 0 = 2. An
  // empty group renders nothing, not even its heading.
  const group = (label: string, list: readonly OrgTeam[], from: number) =>
    list.length > 0 && (
      <section aria-label={label}>
        <h3 className="px-2 pt-2 pb-1 text-muted-foreground text-xs">{label}</h3>
        {list.map((team, i) => (
          <button
            key={team.id}
            type="button"
            data-current={from + i === at || undefined}
            onPointerMove={() => setAt(from + i)}
            onClick={() => choose(team)}
            className="flex w-full items-center gap-3 rounded-md px-2 py-1.5 text-left data-current:bg-accent"
          >
            <span className="flex size-7 shrink-0 items-center justify-center rounded-md border">
              {team.icon || '👥'}
            </span>
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-1.5 truncate">
                {team.name}
                {recent.includes(team) && (
                  <Clock aria-label="Opened lately" className="size-3 text-muted-foreground" />
                )}
              </span>
              {team.description && (
                <span className="block truncate text-muted-foreground text-xs">
                  {team.description}
                </span>
              )}
            </span>
            <Badge>{plural(teamMemberCounts[team.id] ?? 0, 'member')}</Badge>
          </button>
        ))}
      </section>
    )

  return (
    <Dialog open onOpenChange={onClose} title="Go to a team">
      <DialogBody className="gap-2 pb-3">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrows move in the list while the field keeps the focus. */}
        <div
          onKeyDown={(event) => {
            // Keys other than the two arrows give undefined and fall through, so typing reaches
            // the field as usual.
            const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
            if (step && listed.length > 0) {
              event.preventDefault()
              // Adding the length before the remainder keeps the result from going negative. With
              // five rows, up from 0 gives (0 - 1 + 5) % 5 = 4, and down from 4 gives (4 + 1 + 5)
              // % 5 = 0.
              setAt((at + step + listed.length) % listed.length)
            }
            if (event.key === 'Enter') {
              event.preventDefault()
              // With an empty list this passes undefined, which choose ignores, so Enter leaves
              // the dialog open.
              choose(listed[at])
            }
          }}
        >
          <SearchField
            autoFocus
            className="w-full"
            label="Search teams..."
            value={search}
            onValueChange={(text) => {
              setSearch(text)
              // Puts the highlight on the first row of the new results, so Enter takes the top
              // match and the index cannot point past a shorter list.
              setAt(0)
            }}
          />
        </div>
        <div className="max-h-80 overflow-y-auto">
          {group('Recent', recent, 0)}
          {group(word ? 'Results' : 'All Teams', others, recent.length)}
          {listed.length === 0 && (
            <EmptyHint icon={SearchX} title="No teams found" hint="Try a different search term" />
          )}
        </div>
        <p className="flex items-center gap-3 border-t pt-2 text-muted-foreground text-xs">
          <span className="flex items-center gap-1">
            <Kbd keys="↑↓" /> Navigate
          </span>
          <span className="flex items-center gap-1">
            <Kbd keys="↵" /> Select
          </span>
          <span className="ml-auto">{plural(teams.length, 'team')}</span>
        </p>
      </DialogBody>
    </Dialog>
  )
}
