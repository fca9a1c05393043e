/*
 * Draws the top of a person's page from the directory entry alone, so it also works for a
 * colleague whose whole record the viewer may not see. Department, manager and reports are looked
 * up from ids, and each is left out where nothing is found. Names of colleagues are buttons that
 * open their page. The caller may hand in buttons as children, as PersonPage does with its
 * commands.
 */
import { useQuery } from '@tanstack/react-query'
import { Mail, Phone } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { departments, nameOf, type Person } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { PersonStatus } from './PeoplePage.tsx'

/** Who somebody is, how to reach them, and whom they work for and with. */
export function PersonHead({ person, children }: { person: Person; children?: ReactNode }) {
  const { workspaceId, people, byId } = useCrew()
  const { open } = useFrame()
  // Undefined while the list loads or when no department matches. The line under the name then
  // holds the job title alone, without the dot between them.
  const department = useQuery(departments.list(workspaceId)).data?.find(
    ({ id }) => id === person.department_id,
  )
  // A manager who is not in the directory is treated like none, and "Reports to" is left out.
  const manager = byId.get(person.manager_id ?? '')
  // Only the record of the one who reports names the relation, through manager_id, so the other
  // direction has to be gathered from all people.
  const reports = people.filter(({ manager_id }) => manager_id === person.id)
  const [showsAll, setShowsAll] = useState(false)
  // Up to nine reports are shown in full. Ten or more are cut to eight: with ten the button reads
  // "and 2 others", so it stands for at least two people. Pressing it shows the rest, and the
  // button goes because nothing is left out.
  const shown = showsAll || reports.length < 10 ? reports : reports.slice(0, 8)
  // Used for the manager and for each report. The key matters only for the reports, which are
  // drawn as a list.
  const to = (colleague: Person) => (
    <Button
      key={colleague.id}
      variant="ghost"
      size="sm"
      onClick={() => open(`person/${colleague.id}`)}
    >
      {nameOf(colleague)}
    </Button>
  )
  return (
    <header className="flex shrink-0 flex-col gap-3">
      <div className="flex flex-wrap items-start gap-4">
        <Avatar name={nameOf(person)} src={person.avatar_url} className="size-14 text-base" />
        <div className="min-w-0 flex-1 basis-60">
          <div className="flex flex-wrap items-center gap-2.5">
            <h1 className="truncate font-semibold text-xl tracking-tight">{nameOf(person)}</h1>
            <PersonStatus person={person} />
          </div>
          <p className="text-muted-foreground">
            {[person.job_title || 'No title', department?.name].filter(Boolean).join(' · ')}
          </p>
          <p className="mt-1 flex flex-wrap gap-x-4 gap-y-1">
            {person.email && (
              <a
                href={`mailto:${person.email}`}
                className="inline-flex items-center gap-1.5 text-primary"
              >
                <Mail aria-hidden className="size-3.5" />
                {person.email}
              </a>
            )}
            {person.phone && (
              <a
                href={`tel:${person.phone}`}
                className="inline-flex items-center gap-1.5 text-primary"
              >
                <Phone aria-hidden className="size-3.5" />
                {person.phone}
              </a>
            )}
          </p>
        </div>
        <div className="flex flex-wrap gap-2">{children}</div>
      </div>
      {(manager || reports.length > 0) && (
        <div className="flex flex-wrap items-center gap-x-1 text-muted-foreground">
          {manager && <>Reports to {to(manager)}</>}
          {reports.length > 0 && <>Manages {shown.map(to)}</>}
          {shown.length < reports.length && (
            <Button variant="ghost" size="sm" onClick={() => setShowsAll(true)}>
              and {reports.length - shown.length} others
            </Button>
          )}
        </div>
      )}
    </header>
  )
}
