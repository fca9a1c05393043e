import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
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

/** Gives an address its role and mails the link, or gives the link where no mail server is set up. */
export const invite = (companyId: string, email: string, role: string) =>
  write({
    run: () => callFunction('invite-to-workspace', { booksId: companyId, email, role }),
    changes: ['workspace_invitations', 'ledgra_members', 'ledgra_audit_log'],
    failure: false,
  })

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
