import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isEmail } from '#lib/email.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { colleaguesOf, type FinanceMember, members, roles } from './members.ts'

const common = {
  ledgra_admin: 'Admin',
  ledgra_bookkeeper: 'Bookkeeper',
  ledgra_viewer: 'Viewer',
}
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
    ...Object.entries(common).map(([value, label]) => ({ value, label })),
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
                <SettingList title="Until they join the workspace">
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
              <AddPerson companyId={company.id} />
            </>
          )}
        </QueryView>
      )}
    </QueryView>
  )
}

function AddPerson({ companyId }: { companyId: string }) {
  const [email, setEmail] = useState('')
  const add = async () => {
    const address = email.trim()
    if (!isEmail(address)) return financeToast.error(`Invalid email: ${address || '(blank)'}`)
    await members.add({
      company_id: companyId,
      email: address.toLowerCase(),
      role: 'ledgra_viewer',
    })
    setEmail('')
  }
  return (
    <section className="mt-6">
      <h3 className="font-medium">Someone else</h3>
      <p className="mb-2 text-muted-foreground">
        The role waits for them. Their invitation comes from the workspace.
      </p>
      <div className="flex gap-2">
        <Input
          type="email"
          aria-label="Email"
          placeholder="name@example.com"
          value={email}
          onValueChange={setEmail}
        />
        <Button variant="outline" onClick={() => add().catch(() => {})}>
          Add as viewer
        </Button>
      </div>
    </section>
  )
}
