import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { whenAnswered } from '#core/data/whenAnswered.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { useNotices } from '#core/frame/notices/useNotices.ts'
import { useFinder } from '#core/ui/finders.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { matchesSearch } from '#lib/text.ts'
import { crewNotices } from './parts/crewNotices.ts'
import { InviteEmployee } from './people/InviteEmployee.tsx'
import { mayOpen } from './records/asRegister.ts'
import type { Right } from './records/module.ts'
import { departments, hasLeft, nameOf } from './records/people.ts'
import { useCrew } from './records/useCrew.ts'
import { views } from './views.ts'

const ownViews = views.map((group) => ({
  ...group,
  views: group.views.filter(({ key }) => key === 'me'),
}))

/** The HR app: everyone finds colleagues and what is theirs, HR all the rest. */
export default function CrewdenShell() {
  const { workspaceId, people, me, meQuery } = useCrew()
  const departmentCount = useQuery(departments.list(workspaceId)).data?.length ?? 0
  const navigate = useNavigate()
  const working = people.filter((person) => !hasLeft(person))

  const may = (right: string): boolean | undefined => {
    if (!meQuery.data) return meQuery.isLoading ? undefined : false
    if (right === 'person') return me.person_ids.length > 0
    if (right === 'pay.all') return me.sees_pay
    return mayOpen(right as Right, me)
  }
  useFinder({
    group: 'People',
    find: async (words) =>
      working
        .filter((person) =>
          matchesSearch(words.join(' '), [nameOf(person), person.email, person.job_title]),
        )
        .slice(0, 8)
        .map((person) => ({
          id: person.id,
          label: nameOf(person),
          detail: person.job_title ?? undefined,
          run: () => navigate(`/crewden/person/${person.id}`),
        })),
  })
  // Each place opens at once, also the first time.
  useEffect(() => {
    whenAnswered(() => {
      for (const { screen } of views.flatMap((group) => group.views)) screen?.preload?.()
    })
  }, [])
  return (
    <AppFrame
      app="crewden"
      groups={me.has_left ? ownViews : views}
      may={may}
      invite={<InviteEmployee />}
      notices={useNotices(crewNotices, (place) => navigate(`/crewden/${place}`))}
      top={
        !me.has_left && (
          <dl className="mx-2 mb-2 grid grid-cols-2 gap-2 text-center group-data-collapsed/sidebar:hidden">
            <Count label="People" count={working.length} />
            <Count label="Depts" count={departmentCount} />
          </dl>
        )
      }
    />
  )
}

const Count = ({ label, count }: { label: string; count: number }) => (
  <div className="flex flex-col-reverse rounded-md border bg-card py-1.5">
    <dt className="text-muted-foreground text-xs">{label}</dt>
    <dd className="font-semibold tabular-nums">{writeFigure(count)}</dd>
  </div>
)
