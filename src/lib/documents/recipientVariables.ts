import type { Variables } from '#lib/richText/fillIn.ts'

interface Recipient {
  name: string
  email: string
  role: string
}

/**
 * Names and addresses of a document's recipients, for its text: `recipient_name` is the first one's,
 * `signer_2_email` that of the second signer.
 */
export function recipientVariables(recipients: readonly Recipient[]): Record<string, string> {
  const variables: Record<string, string> = {}
  const [first] = recipients
  if (first) Object.assign(variables, { recipient_name: first.name, recipient_email: first.email })
  const counts: Record<string, number> = {}
  for (const { name, email, role } of recipients) {
    counts[role] = (counts[role] ?? 0) + 1
    variables[`${role}_${counts[role]}_name`] = name
    variables[`${role}_${counts[role]}_email`] = email
  }
  return variables
}

/** All that stands for the names in a document's text. What was filled in by hand comes first. */
export const documentValues = (own: Variables, recipients: readonly Recipient[]): Variables => ({
  ...recipientVariables(recipients),
  ...Object.fromEntries(Object.entries(own).filter(([, value]) => value !== '')),
})
