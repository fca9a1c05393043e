import { useQuery } from '@tanstack/react-query'
import { Users } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { card, placePeople } from '#lib/people/orgChart.ts'
import { peopleOptions } from '../people/peopleOptions.ts'
import { departments, hasLeft, nameOf, type Person } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'

const margin = 24
/** Drawn beyond the edges, so that scrolling shows no gaps. */
const beyond = 300

/** Who reports to whom. Only what is in view is drawn, so that thousands of people scroll like ten. */
export default function OrgChart() {
  const { workspaceId, directory, people, choices, me } = useCrew()
  const { open } = useFrame()
  const departmentList = useQuery(departments.list(workspaceId)).data
  const names = useMemo(
    () => new Map(departmentList?.map(({ id, name }) => [id, name])),
    [departmentList],
  )
  const working = useMemo(() => people.filter((person) => !hasLeft(person)), [people])
  const chart = useMemo(() => placePeople(working), [working])
  const scroller = useRef<HTMLDivElement>(null)
  const [view, setView] = useState({ left: 0, top: 0, width: 2000, height: 1200 })
  const [found, setFound] = useState<string>()

  const look = () => {
    const {
      scrollLeft: left,
      scrollTop: top,
      clientWidth: width,
      clientHeight: height,
    } = scroller.current!
    setView({ left, top, width, height })
  }
  const show = (id?: string) => {
    const place = chart.places.find(({ person }) => person.id === id) ?? chart.places[0]
    const box = scroller.current
    if (!place || !box) return
    box.scrollTo({
      left: place.x + margin + card.width / 2 - box.clientWidth / 2,
      top: id ? place.y + margin - box.clientHeight / 3 : 0,
    })
  }
  // The first one is in the middle of a wide chart.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new chart is looked at from its start.
  useEffect(() => show(), [chart])

  const isInView = (x: number, y: number, width: number, height: number) =>
    x + width + margin > view.left - beyond &&
    x + margin < view.left + view.width + beyond &&
    y + height + margin > view.top - beyond &&
    y + margin < view.top + view.height + beyond

  return (
    <QueryView
      query={{ ...directory, data: directory.data && working }}
      empty={
        <EmptyState
          icon={Users}
          title="No employees to display"
          description="Add employees to see the org chart"
          actionLabel={me.is_hr ? 'Open people' : undefined}
          onAction={() => open('people')}
        />
      }
    >
      {() => (
        <div className="flex h-full min-h-0 flex-col">
          <Toolbar className="border-b px-6 py-3">
            <div className="mr-auto">
              <h2 className="font-semibold text-base">Organization Chart</h2>
              <p className="text-muted-foreground">{`${writeFigure(working.length)} team members`}</p>
            </div>
            <Combobox
              aria-label="Find somebody"
              placeholder="Find somebody…"
              className="w-56"
              options={peopleOptions(choices)}
              most={100}
              value={found ?? null}
              onValueChange={(id) => {
                setFound(id)
                show(id)
              }}
            />
          </Toolbar>
          <div ref={scroller} onScroll={look} className="min-h-0 flex-1 overflow-auto">
            <div
              className="relative mx-auto"
              style={{ width: chart.width + 2 * margin, height: chart.height + 2 * margin }}
            >
              {chart.lines
                .filter(({ x, y, width, height }) => isInView(x, y, width, height))
                .map(({ x, y, width, height }) => (
                  <span
                    key={`${x} ${y} ${width}`}
                    aria-hidden
                    className="absolute bg-border"
                    style={{ left: x + margin, top: y + margin, width, height }}
                  />
                ))}
              {chart.places
                .filter(({ x, y }) => isInView(x, y, card.width, card.height))
                .map(({ person, x, y, reports }) => (
                  <Member
                    key={person.id}
                    person={person}
                    department={names.get(person.department_id ?? '')}
                    reports={reports}
                    isFound={person.id === found}
                    style={{ left: x + margin, top: y + margin, ...card }}
                    onOpen={() => open(`person/${person.id}`)}
                  />
                ))}
            </div>
          </div>
        </div>
      )}
    </QueryView>
  )
}

interface MemberProps {
  person: Person
  department: string | undefined
  reports: number
  isFound: boolean
  style: object
  onOpen: () => void
}

const Member = ({ person, department, reports, isFound, style, onOpen }: MemberProps) => (
  <button
    type="button"
    onClick={onOpen}
    style={style}
    data-found={isFound || undefined}
    aria-label={`${nameOf(person)}, ${person.job_title || 'No title'}${reports ? `, ${reports} reports` : ''}`}
    className="absolute flex flex-col items-center justify-center rounded-lg border bg-card px-2 text-center transition-colors hover:border-muted-foreground data-found:border-primary"
  >
    <Avatar name={nameOf(person)} src={person.avatar_url} />
    <span className="mt-1 w-full truncate font-medium">{nameOf(person)}</span>
    <span className="w-full truncate text-muted-foreground text-xs">
      {person.job_title || 'No title'}
    </span>
    {department && <span className="w-full truncate text-primary text-xs">{department}</span>}
  </button>
)
