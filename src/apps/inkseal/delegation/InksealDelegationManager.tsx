import { UserCheck } from 'lucide-react'
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { localToday } from '#lib/day.ts'
import { useInksealTeamMembers } from '../records/teamMembers.ts'
import { DelegationPolicies } from './DelegationPolicies.tsx'
import {
  DELEGATION_SCOPES,
  DELEGATION_STATUSES,
  type Delegation,
  delegationRecords,
} from './delegations.ts'
import { ScopeInput } from './ScopeInput.tsx'

/** Who signs and approves for whom while they are away. Everyone gives away their own duties alone. */
export default function InksealDelegationManager() {
  const { currentWorkspace } = useWorkspace()
  const userId = useAuth().user?.id
  const { members } = useInksealTeamMembers(currentWorkspace?.id)
  const register = useMemo(
    () =>
      defineRegister<Delegation>({
        id: 'delegation',
        noun: 'delegation',
        icon: UserCheck,
        hint: 'While you are away, someone else signs and approves for you, in their own name.',
        records: delegationRecords,
        isOpen: ({ delegator_id }) => delegator_id === userId,
        canChange: false,
        fields: [
          {
            key: 'delegator_id',
            label: 'Away',
            form: false,
            cell: ({ delegator_id }) =>
              delegator_id === userId
                ? 'You'
                : members.find(({ user_id }) => user_id === delegator_id)?.display_name,
          },
          { key: 'delegate_name', label: 'Stands in', required: true },
          {
            key: 'delegate_email',
            label: 'Their e-mail',
            kind: 'email',
            required: true,
            list: 'more',
            help: 'Links to sign go there.',
          },
          {
            key: 'starts_on',
            label: 'From',
            kind: 'day',
            required: true,
            initial: () => localToday(),
          },
          {
            key: 'ends_on',
            label: 'Until',
            kind: 'day',
            check: (day, { starts_on }) =>
              day && day < String(starts_on) ? 'This is before its first day.' : undefined,
          },
          {
            key: 'scope',
            label: 'For',
            kind: 'choice',
            choices: DELEGATION_SCOPES,
            initial: 'all',
            width: 170,
          },
          {
            key: 'scope_values',
            label: 'Which',
            kind: 'tags',
            list: false,
            required: true,
            isWide: true,
            when: ({ scope }) => scope !== 'all',
            input: ({ value, onChange, values }) => (
              <ScopeInput scope={String(values.scope)} value={value} onChange={onChange} />
            ),
          },
          { key: 'reason', label: 'Reason', kind: 'long', list: 'more' },
        ],
        statuses: { column: 'status', values: DELEGATION_STATUSES },
      }),
    [userId, members],
  )
  return (
    <>
      <RegisterView
        register={register}
        scopeId={currentWorkspace?.id}
        canEdit={reaches(currentWorkspace?.role, 'editor')}
      />
      <DelegationPolicies
        workspaceId={currentWorkspace?.id}
        canManage={reaches(currentWorkspace?.role, 'admin')}
      />
    </>
  )
}
