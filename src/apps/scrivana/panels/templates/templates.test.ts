import { getSchema } from '@tiptap/core'
import { expect, it } from 'vitest'
import { extensionsOf } from '#core/richText/extensions.ts'
import { fitsSchema } from '#core/richText/fitsSchema.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import { documentKit } from '../../editor/documentKit.ts'
import { startTemplate } from './startTemplate.ts'
import { findTemplates, templates } from './templates.ts'

const schema = getSchema(extensionsOf(documentKit))
const user = { name: 'Ada Berg', email: 'ada@example.com', company: 'Mill & Co' }

it.each(templates.map((template) => [template.title, template] as const))(
  'makes a document that the editor can hold whole: %s',
  (_, template) => {
    const { document, recipients } = startTemplate(template, user)
    expect(fitsSchema(document.content, schema)).toBe(true)
    const owners = new Set(recipients.map(({ id }) => id))
    const fieldIds: unknown[] = []
    walkDoc(document.content, ({ type, text, attrs }) => {
      // A sign of ours that is left in the text was mistyped in the template.
      if (text) expect(text).not.toMatch(/\[\[|\]\]|\{\{|\}\}|:::/)
      if (type !== 'formField') return
      fieldIds.push(attrs?.fieldId)
      expect(owners).toContain(attrs?.recipientId)
    })
    expect(new Set(fieldIds).size).toBe(fieldIds.length)
    expect(template.description && template.icon && template.category).toBeTruthy()
  },
)

it('fills in whose document it is, where the text says so', () => {
  const known = templates.map((template) => startTemplate(template, user).document.variables)
  expect(known[0]).toEqual({ our_company: 'Mill & Co', our_contact: 'Ada Berg' })
})

it('finds templates by words and category', () => {
  const titles = (search: string, category?: string) =>
    findTemplates(search, category).map(({ title }) => title)
  expect(titles('AGREEMENT', 'People')).toEqual([])
  expect(titles('offer', 'People')).toEqual(['Employment Offer Letter'])
  expect(titles('').length).toBe(templates.length)
})
