/*
 * Describes the settings screens of the mail app and turns that description into translated groups
 * and panels. The static list holds what doesn't depend on language: key, group, icon and a screen
 * whose module sits behind a dynamic import. mailSettings adds the texts, so it has to be called
 * again with a new t when the language changes.
 */
import {
  AtSign,
  Ban,
  Bell,
  Filter,
  type LucideIcon,
  MessageSquareQuote,
  Palmtree,
  Shield,
  Signature,
  SlidersHorizontal,
  Sparkles,
  Tag,
  Users,
  Webhook,
} from 'lucide-react'
import { type LazyView, lazyView } from '#core/ui/lazyView.ts'
import type { useMailLocale } from '../texts/useMailLocale.tsx'

/**
 * The panels keep this order. A section's key also names its texts: 'vacation' needs
 * settings.vacation and settings.vacationDesc, so a new section needs both. Its group has to be
 * one of the group keys in mailSettings, 'mailbox' or 'own'. as const keeps the keys literal for
 * those text names, while satisfies checks the shape without widening them.
 */
const sections = [
  {
    key: 'account',
    group: 'mailbox',
    icon: AtSign,
    screen: lazyView(() => import('./AccountSettings.tsx')),
  },
  {
    key: 'signatures',
    group: 'mailbox',
    icon: Signature,
    screen: lazyView(() => import('./SignatureSettings.tsx')),
  },
  {
    key: 'snippets',
    group: 'mailbox',
    icon: MessageSquareQuote,
    screen: lazyView(() => import('./SnippetSettings.tsx')),
  },
  {
    key: 'labels',
    group: 'mailbox',
    icon: Tag,
    screen: lazyView(() => import('./LabelSettings.tsx')),
  },
  {
    key: 'filters',
    group: 'mailbox',
    icon: Filter,
    screen: lazyView(() => import('./FilterSettings.tsx')),
  },
  {
    key: 'blocklist',
    group: 'mailbox',
    icon: Ban,
    screen: lazyView(() => import('./BlocklistSettings.tsx')),
  },
  {
    key: 'vacation',
    group: 'mailbox',
    icon: Palmtree,
    screen: lazyView(() => import('./VacationSettings.tsx')),
  },
  {
    key: 'delegates',
    group: 'mailbox',
    icon: Users,
    screen: lazyView(() => import('./DelegateSettings.tsx')),
  },
  {
    key: 'webhooks',
    group: 'mailbox',
    icon: Webhook,
    screen: lazyView(() => import('./WebhookSettings.tsx')),
  },
  {
    key: 'general',
    group: 'own',
    icon: SlidersHorizontal,
    screen: lazyView(() => import('./GeneralSettings.tsx')),
  },
  {
    key: 'notifications',
    group: 'own',
    icon: Bell,
    screen: lazyView(() => import('./NotificationSettings.tsx')),
  },
  { key: 'ai', group: 'own', icon: Sparkles, screen: lazyView(() => import('./AiSettings.tsx')) },
  {
    key: 'privacy',
    group: 'own',
    icon: Shield,
    screen: lazyView(() => import('./PrivacyControls.tsx')),
  },
] as const satisfies readonly { key: string; group: string; icon: LucideIcon; screen: LazyView }[]

/** The settings of the mail app, in the language that is shown. */
export const mailSettings = (t: ReturnType<typeof useMailLocale>['t']) => ({
  groups: [
    { key: 'mailbox', label: t('settings.group.mailbox'), hint: t('settings.group.mailboxHint') },
    { key: 'own', label: t('settings.group.own') },
  ],
  panels: sections.map((section) => ({
    ...section,
    label: t(`settings.${section.key}`),
    description: t(`settings.${section.key}Desc`),
  })),
})
