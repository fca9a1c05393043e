import {
  Archive,
  CircleDollarSign,
  FileText,
  House,
  MessagesSquare,
  Sparkles,
  Trash2,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/**
 * Every place of the app but the pages themselves, which stand right below its address. A place shows
 * once a folder beside this file lists a screen for it in its own `views.ts`.
 */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'home', label: 'Home', icon: House, isFull: true },
      { key: 'archive', label: 'Archive', icon: Archive },
      { key: 'trash', label: 'Trash', icon: Trash2 },
      {
        key: 'ai-chat',
        label: 'Assistant',
        icon: Sparkles,
        isFull: true,
        ownsTitle: true,
        isUnlisted: true,
      },
      { key: 'ai-history', label: 'Chats', icon: MessagesSquare, isUnlisted: true },
      { key: 'ai-usage', label: 'AI usage & limits', icon: CircleDollarSign, isUnlisted: true },
      {
        key: 'page',
        label: 'Page',
        icon: FileText,
        isFull: true,
        ownsTitle: true,
        isUnlisted: true,
        isForRecords: true,
      },
    ],
  },
]

export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
