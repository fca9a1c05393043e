import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { financeActions, financeAreas } from '../access/capabilities.ts'

export const members = defineRecords({
  table: 'ledgra_members',
  key: 'fiscora-members',
  scope: 'company_id',
  order: [['email', 'asc']],
  alsoChanges: ['ledgra_audit_log'],
})
export type FinanceMember = Row<'ledgra_members'>

export const roles = defineRecords({
  table: 'ledgra_roles',
  key: 'fiscora-roles',
  scope: 'company_id',
  order: [['name', 'asc']],
  messages: { added: 'Role added', updated: 'Role saved', removed: 'Role deleted' },
  alsoChanges: ['ledgra_audit_log'],
})
export type FinanceOwnRole = Row<'ledgra_roles'>

/** For each area what a role allows there. */
export type Permissions = Record<string, string[]>

/** A new role sees everything and changes nothing. */
export const newPermissions = (): Permissions =>
  Object.fromEntries(financeAreas.map((area) => [area, ['view']]))

/** The actions in their order, with one more or less. */
export const withAction = (allowed: readonly string[], action: string, on: boolean): string[] =>
  financeActions.filter((each) => (each === action ? on : allowed.includes(each)))

/** Everyone in the company's workspace, with the place that they have there. */
export const colleaguesOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['fiscora-colleagues', workspaceId ?? null],
    tables: ['workspace_members', 'profiles'],
    enabled: workspaceId !== undefined,
    read: async (signal) => {
      const people =
        dataOf(
          await supabase
            .from('workspace_members')
            .select('user_id, role')
            .eq('workspace_id', workspaceId ?? '')
            .order('created_at')
            .abortSignal(signal),
        ) ?? []
      const profiles =
        dataOf(
          await supabase
            .from('profiles')
            .select('user_id, display_name, email, avatar_url')
            .in(
              'user_id',
              people.map(({ user_id }) => user_id),
            )
            .abortSignal(signal),
        ) ?? []
      return people.map(({ user_id, role }) => {
        const profile = profiles.find((each) => each.user_id === user_id)
        return {
          userId: user_id,
          place: role as string,
          name: profile?.display_name || profile?.email || 'Someone',
          email: profile?.email ?? '',
          avatarUrl: profile?.avatar_url ?? null,
        }
      })
    },
  })
export type Colleague = Awaited<ReturnType<NonNullable<ReturnType<typeof colleaguesOf>['queryFn']>>>
