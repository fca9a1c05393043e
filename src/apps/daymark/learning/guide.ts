/*
 * Holds the texts of the learning page as plain data, so wording can change here without touching
 * the markup. Each section brings its own steps, topics or tips. The tables of lengths, buffers,
 * notice and keys stand apart from the sections, and the page joins them to one by its id.
 */
import { BookOpen, Lightbulb, type LucideIcon, Rocket, Star } from 'lucide-react'

/**
 * One card of a section. The title is its React key, so it must be unique within that section.
 */
export interface Topic {
  title: string
  /**
   * Shown beside the title; without it no badge is drawn.
   */
  badge?: string
  text: string
}

/**
 * What a section lacks is skipped by the page: 'getting-started' has steps but no topics, 'tips'
 * has tips but no topics, and the other two have topics alone.
 */
interface LearningSection {
  /**
   * Compared with literals in LearningCenter: 'best-practices' and 'tips' bring extra blocks, and
   * 'getting-started' is open at first. Renaming one of them here alone makes its block vanish
   * without a type error.
   */
  id: string
  /**
   * The component itself, not an element: the page renders it inside the button.
   */
  icon: LucideIcon
  label: string
  description: string
  /**
   * The page numbers them by position from 1, so moving an entry renumbers the others.
   */
  steps?: { title: string; description: string }[]
  /**
   * Required, unlike steps and tips: the page reads its length without a check, so a section
   * without cards gives an empty list.
   */
  topics: Topic[]
  /**
   * The whole text is the React key, so no tip may stand twice in a section.
   */
  tips?: string[]
}

/**
 * Length, name and use, which the page takes apart by position. The length is also the key of the
 * row, so two rows cannot share one.
 */
export const meetingLengths = [
  ['15 min', 'Quick Sync', 'Introductions, status updates, quick questions'],
  ['30 min', 'Standard', 'Product demos, 1:1 check-ins, interviews'],
  ['45 min', 'Deep Dive', 'Consultations, strategy sessions, reviews'],
  ['60 min', 'Workshop', 'Onboarding, training, complex discussions'],
] as const

/**
 * Situation and advice, in the shape that `Recommended` takes. Without `as const` the rows would
 * widen to `string[]`, which does not fit its pairs.
 */
export const bufferTimes = [
  ['Quick calls (15 min)', '5 min buffer'],
  ['Standard meetings (30 min)', '10 min buffer'],
  ['Long sessions (45–60 min)', '15 min buffer'],
  ['Back-to-back heavy days', '15–20 min buffer'],
] as const

/**
 * Advice to read, not settings: the page prints these ranges as text and computes nothing from
 * them.
 */
export const noticeTimes = [
  ['Casual/internal meetings', '2–4 hours'],
  ['Client calls', '4–12 hours'],
  ['Sales demos', '24 hours'],
  ['High-value consultations', '24–48 hours'],
] as const

/** Keys that help most, as Kbd writes them. */
export const learningKeys = [
  ['Find a booking, a place or a step', '⌘K'],
  ['All keys of this app', '?'],
  ['End a selection, or close what is open', 'Esc'],
] as const

/**
 * The order here is the order of the buttons, and the first entry is what the page falls back to.
 * The declared type lets the page ask any entry for `steps` or `tips`, whether it has them or not.
 */
export const learningSections: LearningSection[] = [
  {
    id: 'getting-started',
    icon: Rocket,
    label: 'Getting started',
    description: 'From an empty calendar to the first booking.',
    steps: [
      {
        title: 'Choose your link',
        description: 'It is the address of your booking page, and stays yours for good.',
      },
      {
        title: 'Save your hours',
        description:
          'Nobody can book you before. They are read by your own time zone, wherever you travel.',
      },
      {
        title: 'Make an event type',
        description: 'Say how long it takes, where it is and how much notice you need.',
      },
      {
        title: 'Connect your other calendar',
        description: 'Hours at which you are busy there are offered to nobody.',
      },
      {
        title: 'Send the link',
        description: 'Guests see times by their own clock, and move or cancel from their letter.',
      },
    ],
    topics: [],
  },
  {
    id: 'best-practices',
    icon: Star,
    label: 'Best practices',
    description: 'How long, how often, and with how much time in between.',
    topics: [
      {
        title: 'One purpose for each event type',
        text: 'Guests choose faster between three plain names than between nine alike.',
      },
      {
        title: 'Ask for little',
        text: 'Each question costs bookings. Ask what changes how you prepare.',
      },
      {
        title: 'Let requests wait for you',
        badge: 'Approval',
        text: '“Ask me first” keeps the hour until you answer. Without an answer the request lapses when its time comes.',
      },
    ],
  },
  {
    id: 'tips',
    icon: Lightbulb,
    label: 'Tips',
    description: 'Small things that save a letter.',
    topics: [],
    tips: [
      'Offer several lengths in one event type, and guests choose theirs.',
      'Give a calendar hours of its own for interviews, and choose it in their event type.',
      'Put the booking page on your website: under Event Types, “Put on a website”.',
      'Add a day away under Availability as soon as you know it.',
    ],
  },
  {
    id: 'scenarios',
    icon: BookOpen,
    label: 'Scenarios',
    description: 'How others set it up.',
    topics: [
      {
        title: 'Sales team',
        badge: 'Whoever is free',
        text: 'Put your colleagues into a team and let an event type ask whoever is free. The first in the order comes first, then whoever has met the fewest guests.',
      },
      {
        title: 'Interviews with two people',
        badge: 'Everybody',
        text: 'With “Everybody”, only hours that suit all hosts are offered, and all of them are kept free.',
      },
      {
        title: 'Office hours for many',
        badge: 'Group',
        text: 'Let several people book the same time, and show how many places are left.',
      },
      {
        title: 'Visits in other countries',
        text: 'Your hours stay those of your own zone. Change it under General when you move, not when you travel.',
      },
    ],
  },
]
