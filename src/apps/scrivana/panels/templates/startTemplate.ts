import { newFieldId } from '#core/richText/signing/formFieldDrop.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { type NewRecipient, recipientColor } from '../signing/recipients.ts'
import type { Template } from './readTemplate.ts'

interface Person {
  name: string
  email: string
}

interface Writer extends Person {
  /** Empty where the workspace knows of none. */
  company: string
}

/**
 * A document of its own from a template: its signing fields belong to recipients that are added with it.
 * The user signs for their side; the other side's name and address are still to be entered.
 */
export function startTemplate(
  { title, category, signers, content }: Template,
  { company, ...user }: Writer,
) {
  const known = { our_company: company, our_name: user.name, our_contact: user.name }
  const text = JSON.stringify(content)
  const variables = Object.fromEntries(
    Object.entries(known).filter(([name, value]) => value && text.includes(`"${name}"`)),
  )
  const recipients = signers.map(
    ({ key, name }, i): NewRecipient & { id: string; key: string } => ({
      key,
      id: crypto.randomUUID(),
      role: 'signer',
      color: recipientColor(i),
      ...(key === 'us' ? user : { name: name ?? 'Client', email: '' }),
    }),
  )
  const owned = (node: RichNode): RichNode => {
    const own = node.content ? { ...node, content: node.content.map(owned) } : node
    if (node.type !== 'formField') return own
    const recipient = recipients.find(({ key }) => key === node.attrs?.recipientId)
    const attrs = {
      ...node.attrs,
      fieldId: newFieldId(),
      recipientId: recipient?.id ?? '',
      ...(recipient && { recipientColor: recipient.color }),
    }
    return { ...own, attrs }
  }
  return {
    document: { title, category, content: owned(content), variables },
    recipients: recipients.map(({ key: _, ...recipient }): NewRecipient => recipient),
  }
}
