/*
 * Lists who is appointed to look after people in the current workspace, and lets whoever reaches
 * the admin role edit that list. A register definition joins the stored roles with the fields of
 * their form, and the choices of its first field come from the colleagues. RegisterView then shows
 * that register for the workspace's id.
 */
import { UserCog } from 'lucide-react'
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

/**
 * Scoped by workspace_id, which is why the view below gets the workspace's id as its scope. The
 * earliest appointment comes first.
 */
const roles = defineRecords({
  table: 'crewden_roles',
  key: 'crewden-roles',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Appointed', updated: 'Saved', removed: 'No longer in HR' },
})

/** Whom the admins appointed, and to what. Admins look after people too, but see no case unless they are listed here. */
export default function TeamPage() {
  const { currentWorkspace } = useWorkspace()
  const colleagues = useColleagues()
  // Rebuilt when colleagues changes, since the choices are made from them; otherwise the register
  // keeps its identity between renders. Guests are left out of the choices, and the value of a
  // choice is the userId, with name and e-mail only for display.
  const register = useMemo(
    () =>
      defineRegister<Row<'crewden_roles'>>({
        id: 'hr-role',
        noun: 'appointment',
        icon: UserCog,
        hint: 'Who looks after people beside the admins.',
        records: roles,
        fields: [
          {
            key: 'user_id',
            label: 'Who',
            kind: 'choice',
            required: true,
            choices: colleagues
              .filter(({ role }) => role !== 'guest')
              .map(({ userId, name, email }) => ({ value: userId, label: name, detail: email })),
          },
          {
            key: 'sees_pay',
            label: 'Looks after pay',
            kind: 'flag',
            help: 'Sees and changes what everyone earns.',
          },
          {
            key: 'handles_cases',
            label: 'Handles cases',
            kind: 'flag',
            help: 'Reads grievances, injuries and what concerns health.',
          },
        ],
      }),
    [colleagues],
  )
  return (
    <>
      <p className="shrink-0 text-muted-foreground">
        Admins and everyone listed here look after people. Only those who handle cases read
        grievances, injuries and what concerns health, and nobody decides about themselves.
      </p>
      <RegisterView
        register={register}
        scopeId={currentWorkspace?.id}
        canEdit={reaches(currentWorkspace?.role, 'admin')}
      />
    </>
  )
}
