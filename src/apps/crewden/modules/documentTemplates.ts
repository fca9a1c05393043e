/*
 * Describes reusable letter texts and a card that previews them. The card counts the variables of
 * a template and how often it was used, two values that aren't among the fields entered here.
 */
import { LayoutTemplate } from 'lucide-react'
import { readList } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { choice, defineModule, flag, long, text } from '../records/module.ts'

export default defineModule({
  table: 'crewden_document_templates',
  noun: 'template',
  icon: LayoutTemplate,
  hint: 'Texts for letters. A word in double braces, such as {{employee_name}}, is filled in.',
  right: 'hr',
  people: [],
  messages: {
    added: 'Template created',
    refused: 'Failed to create template',
    changed: 'Template updated',
  },
  fields: [
    text('name', { required: true }),
    choice('category', 'general offer contract warning reference policy termination'),
    text('description'),
    long('content', { blank: '' }),
    flag('is_active', { label: 'Active', initial: true }),
  ],
  card: {
    title: ({ name }) => name,
    // Only an inactive template gets a mark, as active is the normal case.
    marks: ({ is_active }) => [!is_active && { text: 'Inactive', tone: 'neutral' }],
    under: ({ description }) => [description],
    badges: ['category'],
    text: 'content',
    facts: ({ variables, usage_count }) => [
      plural(readList(variables).length, 'variable'),
      `Used ${usage_count}x`,
    ],
    // The preview shows the text as stored, with its placeholders still in braces.
    details: ({ content }) => [content],
    detailsLabel: 'Preview',
  },
})
