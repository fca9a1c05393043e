/*
 * Opens the hiring dialog for somebody known by name and e-mail, filled in further from their
 * application here if there is one.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { HireDialog } from './HireDialog.tsx'

interface HireOutsiderProps {
  workspaceId: string
  name: string
  email: string
  onClose: () => void
}

/**
 * Finds one application with this address that is not tied to an employee yet, or null.
 */
const applicationOf = (workspaceId: string, email: string) =>
  tableQuery({
    key: ['crewden-application', workspaceId, email],
    tables: ['crewden_applicants'],
    // `ilike` ignores case but treats `%` and `_` as wildcards. Escaping turns `a_b` into `a\_b`,
    // which matches only a real underscore.
    read: async () =>
      dataOf(
        await supabase
          .from('crewden_applicants')
          .select('id, phone, crewden_job_postings(title, department_id)')
          .eq('workspace_id', workspaceId)
          .ilike('email', email.replace(/[\\%_]/g, '\\$&'))
          .is('employee_id', null)
          .limit(1),
      )?.[0] ?? null,
  })

/** Takes in somebody whom another app has found. If they applied here, too, their application is done with it. */
export function HireOutsider({ workspaceId, name, email, onClose }: HireOutsiderProps) {
  // Waits, because `HireDialog` reads its applicant only once.
  const { data: application, isPending } = useQuery(applicationOf(workspaceId, email))
  if (isPending) return null
  // The first word becomes the first name and the rest the last name: “A B C” gives “A” and “B C”.
  // A single word leaves the last name empty, and the dialog asks for it.
  const [first_name = '', ...rest] = name.trim().split(/\s+/)
  const posting = application?.crewden_job_postings
  return (
    <HireDialog
      applicant={{
        id: application?.id,
        first_name,
        last_name: rest.join(' '),
        email,
        phone: application?.phone ?? null,
        ...(posting && { job_title: posting.title, department_id: posting.department_id }),
      }}
      onClose={onClose}
    />
  )
}
