import {
  ChartColumn,
  ListOrdered,
  Paperclip,
  SendHorizontal,
  Smile,
  Tag,
  Users,
} from 'lucide-react'
import type { AppView, ViewGroup } from '#core/frame/appViews.ts'
import { type LazyView, lazyView } from '#core/ui/lazyView.ts'
import { folders } from './inbox/folders.ts'
import type { useMailLocale } from './texts/useMailLocale.tsx'

const Mailbox = lazyView(() => import('./inbox/Mailbox.tsx'))
const Drafts = lazyView(() => import('./outbox/Drafts.tsx'))
const Outbox = lazyView(() => import('./outbox/Outbox.tsx'))
const Files = lazyView(() => import('./insights/AttachmentsBrowser.tsx'))
const People = lazyView(() => import('./insights/People.tsx'))
const Analytics = lazyView(() => import('./insights/MailAnalytics.tsx'))
const Moods = lazyView(() => import('./insights/Moods.tsx'))
const Sequences = lazyView(() => import('./sequences/Sequences.tsx'))

const screens: Partial<Record<string, LazyView>> = {
  drafts: Drafts,
  outbox: Outbox,
  files: Files,
  people: People,
  analytics: Analytics,
  moods: Moods,
  sequences: Sequences,
}

/** The screen of a place. */
export const screenOf = (key: string) => screens[key] ?? Mailbox

/** The places of the mail app, in the language that is shown. */
export const mailViews = (t: ReturnType<typeof useMailLocale>['t']): ViewGroup[] => [
  {
    views: [
      ...folders.map(
        ({ key, icon }): AppView => ({
          key,
          label: t(`folder.${key}`),
          icon,
          isFull: true,
          screen: screenOf(key),
        }),
      ),
      {
        key: 'outbox',
        label: t('folder.outbox'),
        icon: SendHorizontal,
        isFull: true,
        screen: Outbox,
      },
      {
        key: 'label',
        label: t('labels.heading'),
        icon: Tag,
        isFull: true,
        isUnlisted: true,
        screen: Mailbox,
      },
    ],
  },
  {
    label: t('places.more'),
    startsFolded: true,
    views: [
      { key: 'files', label: t('places.files'), icon: Paperclip, isFull: true, screen: Files },
      { key: 'people', label: t('places.people'), icon: Users, isFull: true, screen: People },
      {
        key: 'analytics',
        label: t('places.analytics'),
        icon: ChartColumn,
        isFull: true,
        screen: Analytics,
      },
      { key: 'moods', label: t('places.moods'), icon: Smile, isFull: true, screen: Moods },
      {
        key: 'sequences',
        label: t('places.sequences'),
        icon: ListOrdered,
        isFull: true,
        screen: Sequences,
      },
    ],
  },
]
