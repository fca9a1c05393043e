import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isEmail } from '#lib/email.ts'

/** Who signs beside the recipients, and for whom these sign. */
export interface BulkRoles {
  /** The place of the recipients' role in the template. */
  recipient: number
  /** By the place of their role. */
  others: Readonly<Record<number, { name: string; email: string }>>
}

/** Whether somebody signs for every role of the template. */
export const areRolesFilled = (names: readonly string[], { recipient, others }: BulkRoles) =>
  names.every((_, i) => {
    const { name = '', email = '' } = others[i] ?? {}
    return i === recipient || (name.trim() !== '' && isEmail(email.trim()))
  })

interface OtherSignersProps {
  /** Of the template's roles. */
  names: readonly string[]
  roles: BulkRoles
  onChange: (roles: BulkRoles) => void
}

/** For a template that several people sign: the recipients take one of its roles, and the others are named here. */
export function OtherSigners({ names, roles, onChange }: OtherSignersProps) {
  const set = (i: number, change: object) => {
    const before = roles.others[i] ?? { name: '', email: '' }
    onChange({ ...roles, others: { ...roles.others, [i]: { ...before, ...change } } })
  }
  return (
    <Section title="Who signs">
      <Field label="The recipients sign as">
        <Select
          value={String(roles.recipient)}
          onValueChange={(value) => onChange({ ...roles, recipient: Number(value) })}
          options={names.map((name, i) => ({ value: String(i), label: name }))}
        />
      </Field>
      {names.map(
        (role, i) =>
          i !== roles.recipient && (
            // biome-ignore lint/suspicious/noArrayIndexKey: a template's roles are known by their place
            <div key={i} className="grid grid-cols-2 gap-3">
              <Field label={`${role}: name`}>
                <Input
                  value={roles.others[i]?.name ?? ''}
                  onValueChange={(name: string) => set(i, { name })}
                />
              </Field>
              <Field label={`${role}: e-mail`}>
                <Input
                  type="email"
                  value={roles.others[i]?.email ?? ''}
                  onValueChange={(email: string) => set(i, { email })}
                />
              </Field>
            </div>
          ),
      )}
      <p className="text-muted-foreground">
        They sign each agreement once its recipient has signed.
      </p>
    </Section>
  )
}
