import type { Template } from '../records/content.ts'

type Starter = Pick<Template, 'id' | 'name' | 'category' | 'subject' | 'content'>

const starter = (
  id: string,
  name: string,
  category: string,
  subject: string,
  blocks: [type: string, content: object][],
): Starter => ({
  id: `starter-${id}`,
  name,
  category,
  subject,
  content: {
    blocks: blocks.map(([type, content], i) => ({ id: `${id}-${i}`, type, content })),
  } as never,
})

/** To begin with; each becomes a campaign of one's own. */
export const starters: readonly Starter[] = [
  starter('news', 'Newsletter', 'newsletter', 'What’s new this month', [
    ['header', { text: 'What’s new this month' }],
    ['text', { text: 'Hello {{first_name}},\n\nthree things you may have missed:' }],
    ['columns', { columns: ['First, in two or three sentences.', 'Second, just as short.'] }],
    ['button', { text: 'Read more', url: '', color: '#e11d48' }],
    ['divider', {}],
    ['text', { text: 'Until next month.' }],
  ]),
  starter('announcement', 'Announcement', 'announcement', 'Something new for you', [
    ['header', { text: 'It’s here' }],
    ['image', { url: '', alt: '' }],
    ['text', { text: 'What it is, whom it is for, and why it matters, in one paragraph.' }],
    ['button', { text: 'Have a look', url: '', color: '#2563eb' }],
  ]),
  starter('invitation', 'Invitation', 'event', 'You’re invited', [
    ['header', { text: 'You’re invited' }],
    ['text', { text: 'Dear {{first_name}},\n\nwe would love to see you. Day, time and place:' }],
    ['text', { text: 'Thursday, 6 pm\n1 Main Street' }],
    ['button', { text: 'I’ll be there', url: '', color: '#059669' }],
  ]),
  starter('welcome', 'Welcome', 'welcome', 'Welcome, {{first_name}}', [
    ['header', { text: 'Welcome' }],
    ['text', { text: 'Good to have you here. You will hear from us once a month.' }],
    ['social', { links: {} }],
  ]),
]
