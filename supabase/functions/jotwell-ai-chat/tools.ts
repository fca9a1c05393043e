import type { Tool } from '../_shared/ai/streamModel.ts'

/** What the assistant can propose. Nothing of it happens until the person agrees. */
export const tools: Tool[] = [
  {
    name: 'create_page',
    description:
      'Proposes a new page. Use it only when the person asks for one. They see it first and decide.',
    parameters: {
      type: 'object',
      properties: {
        title: { type: 'string' },
        markdown: { type: 'string', description: 'The whole text of the page, without its title' },
        below_open_page: { type: 'boolean', description: 'Whether it belongs below the open page' },
      },
      required: ['title', 'markdown'],
    },
  },
  {
    name: 'add_tasks',
    description:
      'Proposes tasks for the team’s project, one for each thing that somebody has to do. Use it only when the person asks for tasks or action items. They see them first and decide.',
    parameters: {
      type: 'object',
      properties: {
        items: {
          type: 'array',
          items: {
            type: 'object',
            properties: {
              title: { type: 'string' },
              owner: { type: 'string', description: 'Who does it, where that is said' },
              due_hint: { type: 'string', description: 'By when, in the words of the text' },
            },
            required: ['title'],
          },
        },
      },
      required: ['items'],
    },
  },
]

/** Only where a page is open that the person can change. */
export const changeText: Tool = {
  name: 'change_text',
  description:
    'Proposes another wording for a passage of the open page. Use it only when the person asks for a change. They see the difference first and decide.',
  parameters: {
    type: 'object',
    properties: {
      original: {
        type: 'string',
        description:
          'The passage as it stands on the page, word for word, from within one paragraph, without Markdown signs',
      },
      proposed: { type: 'string', description: 'What takes its place, as plain text' },
    },
    required: ['original', 'proposed'],
  },
}
