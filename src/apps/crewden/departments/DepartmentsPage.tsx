/*
 * Shows the workspace's departments as a register, each with a count of its present people. The
 * count is worked out here from the crew's people, not read from the department record, and the
 * register's definition closes over it.
 */
import { Building2 } from 'lucide-react'
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { departments, hasLeft } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'

export default function DepartmentsPage() {
  const { workspaceId, people, me } = useCrew()
  const register = useMemo(() => {
    const counts = new Map<string, number>()
    for (const person of people) {
      const id = person.department_id
      // People who have left or have no department are skipped. Three members of whom one has left
      // give 2.
      if (id && !hasLeft(person)) counts.set(id, (counts.get(id) ?? 0) + 1)
    }
    return defineRegister<Row<'crewden_departments'>>({
      id: 'department',
      noun: 'department',
      icon: Building2,
      hint: 'The parts of the company that people belong to.',
      records: departments,
      removal: 'Its people stay, without a department.',
      fields: [
        { key: 'name', label: 'Name', required: true },
        {
          key: 'id',
          label: 'People',
          kind: 'number',
          form: false,
          // A department nobody belongs to has no entry in the map, so it shows 0.
          cell: ({ id }) => writeFigure(counts.get(id) ?? 0),
        },
      ],
    })
  }, [people])
  return <RegisterView register={register} scopeId={workspaceId} canEdit={me.is_hr} />
}
