import {
  CalendarCheck,
  ClipboardList,
  Gift,
  GraduationCap,
  HeartPulse,
  LifeBuoy,
  type LucideIcon,
  Mail,
  PackageSearch,
  Smile,
  UserPlus,
  UsersRound,
} from 'lucide-react'
import type { FormQuestion } from '#lib/forms/form.ts'
import { newQuestion } from '#lib/forms/questionTypes.ts'

export interface FormTemplate {
  id: string
  name: string
  description: string
  category: string
  icon: LucideIcon
  color: string
  tags: readonly string[]
  /** Type, title and what else the question has. */
  questions: readonly (readonly [type: string, title: string, more?: Partial<FormQuestion>])[]
}

const must = { required: true }
const agreement = {
  matrixColumns: ['Disagree', 'Partly', 'Agree'],
}

export const templates: readonly FormTemplate[] = [
  {
    id: 'customer-satisfaction',
    name: 'Customer satisfaction',
    description: 'How content customers are, and what would make them stay.',
    category: 'feedback',
    icon: Smile,
    color: '#6366f1',
    tags: ['NPS', 'Customers'],
    questions: [
      ['welcome', 'How are we doing?', { description: 'Five short questions. Two minutes.' }],
      ['nps', 'How likely are you to recommend us to a friend or colleague?', must],
      ['long_text', 'What is the main reason for your answer?'],
      [
        'matrix',
        'How content are you with…',
        {
          validation: {
            matrixRows: ['The product', 'The price', 'Our help'],
            matrixColumns: ['Not content', 'Fairly content', 'Very content'],
          },
        },
      ],
      [
        'checkbox',
        'What should we work on next?',
        { options: ['Quality', 'Speed', 'Price', 'Choice', 'Support'] },
      ],
      ['email', 'Where may we write to you about it?'],
      ['thankyou', 'Thank you!', { description: 'We read every answer.' }],
    ],
  },
  {
    id: 'contact',
    name: 'Contact form',
    description: 'A question or a request, with who asks.',
    category: 'contact',
    icon: Mail,
    color: '#0284c7',
    tags: ['Short'],
    questions: [
      [
        'multiple_choice',
        'What is it about?',
        {
          ...must,
          options: ['A question', 'An offer', 'A complaint'],
          validation: { showOther: true },
        },
      ],
      ['long_text', 'What can we do for you?', must],
      ['contact_info', 'How can we reach you?', must],
      ['thankyou', 'Thank you!', { description: 'We answer within two working days.' }],
    ],
  },
  {
    id: 'event-registration',
    name: 'Event registration',
    description: 'Who comes, with whom, and what they eat.',
    category: 'events',
    icon: CalendarCheck,
    color: '#db2777',
    tags: ['Events'],
    questions: [
      ['welcome', 'We look forward to seeing you'],
      ['contact_info', 'Who are you?', must],
      ['yes_no', 'Do you bring somebody along?'],
      [
        'checkbox',
        'Which sessions will you join?',
        { options: ['Morning talks', 'Workshops', 'Dinner'] },
      ],
      [
        'dropdown',
        'What do you eat?',
        { options: ['Everything', 'Vegetarian', 'Vegan', 'Halal', 'Kosher'] },
      ],
      [
        'long_text',
        'Is there anything that we should know?',
        { description: 'Allergies, a step-free way in, an early train.' },
      ],
      ['thankyou', 'You are on the list'],
    ],
  },
  {
    id: 'job-application',
    name: 'Job application',
    description: 'Who applies, with their CV and when they could start.',
    category: 'people',
    icon: UserPlus,
    color: '#059669',
    tags: ['Hiring', 'Files'],
    questions: [
      ['welcome', 'Work with us'],
      ['contact_info', 'Tell us who you are', must],
      [
        'file_upload',
        'Your CV',
        { ...must, validation: { allowedFileTypes: ['.pdf', '.docx'], maxFileSizeMB: 10 } },
      ],
      [
        'url',
        'Something that you are proud of',
        { description: 'A website, a profile or a project.' },
      ],
      ['long_text', 'Why would you like to work here?', must],
      ['date', 'When could you start?'],
      ['legal', 'You may keep my application for six months', must],
      [
        'thankyou',
        'Your application has arrived',
        { description: 'You hear from us within two weeks.' },
      ],
    ],
  },
  {
    id: 'employee-pulse',
    name: 'Team pulse',
    description: 'How the month was, without names.',
    category: 'people',
    icon: UsersRound,
    color: '#7c3aed',
    tags: ['Monthly', 'Without names'],
    questions: [
      ['rating', 'How was your month?', must],
      [
        'matrix',
        'How far do you agree?',
        {
          validation: {
            matrixRows: [
              'I know what is expected of me',
              'I get the help that I need',
              'My work is seen',
            ],
            ...agreement,
          },
        },
      ],
      ['long_text', 'What should we stop doing?'],
      ['long_text', 'What should we do more of?'],
      ['thankyou', 'Thank you for your honesty'],
    ],
  },
  {
    id: 'product-feedback',
    name: 'Product feedback',
    description: 'What people use, what they miss, and what comes first.',
    category: 'feedback',
    icon: PackageSearch,
    color: '#ea580c',
    tags: ['Product'],
    questions: [
      [
        'dropdown',
        'How often do you use it?',
        { ...must, options: ['Each day', 'Each week', 'Now and then'] },
      ],
      [
        'ranking',
        'What matters most to you?',
        { options: ['Speed', 'Ease', 'Price', 'More functions'] },
      ],
      [
        'scale',
        'How easy is it to use?',
        { validation: { scaleMin: 1, scaleMax: 5, startLabel: 'Hard', endLabel: 'Easy' } },
      ],
      ['long_text', 'What do you miss?'],
      ['thankyou', 'Thank you!'],
    ],
  },
  {
    id: 'course-evaluation',
    name: 'Course evaluation',
    description: 'What people took along, and what to change next time.',
    category: 'feedback',
    icon: GraduationCap,
    color: '#0d9488',
    tags: ['Learning'],
    questions: [
      ['rating', 'How was the course?', must],
      [
        'matrix',
        'How far do you agree?',
        {
          validation: {
            matrixRows: ['The pace was right', 'The examples helped', 'I can use it at work'],
            ...agreement,
          },
        },
      ],
      ['long_text', 'What was most useful?'],
      ['long_text', 'What would you change?'],
      ['thankyou', 'Thank you!'],
    ],
  },
  {
    id: 'patient-intake',
    name: 'First visit',
    description: 'What a practice needs to know before somebody comes.',
    category: 'health',
    icon: HeartPulse,
    color: '#dc2626',
    tags: ['Health', 'Signature'],
    questions: [
      [
        'welcome',
        'Before your first visit',
        { description: 'Your answers reach the practice alone.' },
      ],
      ['contact_info', 'Your name and how to reach you', must],
      ['date', 'Date of birth', must],
      [
        'checkbox',
        'Do any of these apply to you?',
        { options: ['Allergies', 'High blood pressure', 'Diabetes', 'Pregnancy', 'None of these'] },
      ],
      ['long_text', 'Which medicines do you take?'],
      ['signature', 'Please sign that this is correct', must],
      ['thankyou', 'Thank you. See you soon.'],
    ],
  },
  {
    id: 'support-request',
    name: 'Support request',
    description: 'What went wrong, with a picture of it.',
    category: 'contact',
    icon: LifeBuoy,
    color: '#2563eb',
    tags: ['Files', 'Short'],
    questions: [
      ['short_text', 'What doesn’t work?', must],
      ['long_text', 'What did you do before it happened?'],
      [
        'file_upload',
        'A picture of it',
        { validation: { allowedFileTypes: ['.png', '.jpg', '.pdf'] } },
      ],
      [
        'scale',
        'How much does it keep you from your work?',
        {
          validation: { scaleMin: 1, scaleMax: 5, startLabel: 'A little', endLabel: 'Completely' },
        },
      ],
      ['email', 'Where do we answer?', must],
      ['thankyou', 'We are on it'],
    ],
  },
  {
    id: 'order',
    name: 'Order form',
    description: 'What somebody wants, how many, and where it goes.',
    category: 'sales',
    icon: Gift,
    color: '#ca8a04',
    tags: ['Payment'],
    questions: [
      ['picture_choice', 'What would you like?', { ...must, options: ['Small box', 'Large box'] }],
      ['number', 'How many?', { ...must, validation: { min: 1, max: 100 } }],
      ['contact_info', 'Who orders?', must],
      ['address', 'Where do we send it?', must],
      ['payment', 'Payment', { validation: { amount: '49', currency: 'EUR' } }],
      ['thankyou', 'Thank you for your order'],
    ],
  },
  {
    id: 'meeting-survey',
    name: 'Quick poll',
    description: 'One question and its reason.',
    category: 'events',
    icon: ClipboardList,
    color: '#475569',
    tags: ['Short'],
    questions: [
      [
        'multiple_choice',
        'Which day suits you best?',
        { ...must, options: ['Monday', 'Wednesday', 'Friday'] },
      ],
      ['short_text', 'Anything to add?'],
      ['thankyou', 'Noted. Thank you!'],
    ],
  },
]

export const questionsOf = ({ questions }: FormTemplate): FormQuestion[] =>
  questions.map(([type, title, more]) => newQuestion(type, { title, ...structuredClone(more) }))

/** A question takes a quarter of a minute, a screen nearly none. */
export const estimatedTime = ({ questions }: FormTemplate): string =>
  `${Math.max(1, Math.round(questions.length / 4))} min`
