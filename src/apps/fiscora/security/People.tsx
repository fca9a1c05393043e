import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Avatar } from '#core/ui/Avatar.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { commonRoles, InviteToBooks } from './InviteToBooks.tsx'
import { colleaguesOf, type FinanceMember, members, roles } from './members.ts'

/** What a place in the workspace gives, where a company says nothing else. */
const byPlace: Record<string, string> = {
  editor: 'Bookkeeper',
  viewer: 'Viewer',
  guest: 'No access',
}
const inherited = ''

const chosenOf = (member: FinanceMember | undefined) =>
  member?.role ?? (member?.role_id ? `own:${member.role_id}` : inherited)

const columnsOf = (chosen: string) =>
  chosen.startsWith('own:')
    ? { role: null, role_id: chosen.slice(4) }
    : { role: chosen, role_id: null }

export function People() {
  const company = useActiveCompany()
  const colleagues = useQuery(colleaguesOf(company?.workspace_id))
  const { rows, query } = members.useList(company?.id)
  const own = roles.useList(company?.id).rows
  if (!company) return null

  const options = [
    ...commonRoles.map(({ value, label }) => ({ value, label })),
    ...own.map(({ id, name }) => ({ value: `own:${id}`, label: name })),
  ]
  const give = (email: string, member: FinanceMember | undefined, chosen: string) => {
    if (chosen === inherited) return member && void members.remove(member.id)
    if (member) return void members.update({ id: member.id, ...columnsOf(chosen) })
    void members.add({ company_id: company.id, email, ...columnsOf(chosen) })
  }
  const waiting = rows.filter(({ user_id }) => !user_id)

  return (
    <QueryView query={query} failure="The roles could not be loaded.">
      {() => (
        <QueryView query={colleagues} failure="Your colleagues could not be loaded.">
          {(people) => (
            <>
              <InviteToBooks />
              <SettingList title="In the workspace">
                {people.map(({ userId, name, email, avatarUrl, place }) => {
                  const member = rows.find(({ user_id }) => user_id === userId)
                  const runsWorkspace = place === 'owner' || place === 'admin'
                  return (
                    <div key={userId} className="flex items-center gap-3">
                      <Avatar name={name} src={avatarUrl} />
                      <div className="min-w-0 flex-1">
                        <p className="truncate font-medium">{name}</p>
                        <p className="truncate text-muted-foreground text-xs">{email}</p>
                      </div>
                      {runsWorkspace ? (
                        <span className="text-muted-foreground">Admin, runs the workspace</span>
                      ) : (
                        <Select
                          aria-label={`Role of ${name}`}
                          className="w-60"
                          value={chosenOf(member)}
                          options={[
                            {
                              value: inherited,
                              label: `${byPlace[place] ?? 'Viewer'}, as in the workspace`,
                            },
                            ...options,
                          ]}
                          onValueChange={(chosen) => give(email, member, chosen)}
                        />
                      )}
                    </div>
                  )
                })}
              </SettingList>
              {waiting.length > 0 && (
                <SettingList title="Invited">
                  {waiting.map((member) => (
                    <div key={member.id} className="flex items-center gap-3">
                      <p className="min-w-0 flex-1 truncate">{member.email}</p>
                      <Select
                        aria-label={`Role of ${member.email}`}
                        className="w-60"
                        value={chosenOf(member)}
                        options={options}
                        onValueChange={(chosen) => give(member.email, member, chosen)}
                      />
                      <IconButton
                        icon={Trash2}
                        label={`Remove ${member.email}`}
                        onClick={() => members.remove(member.id)}
                      />
                    </div>
                  ))}
                </SettingList>
              )}
            </>
          )}
        </QueryView>
      )}
    </QueryView>
  )
}
