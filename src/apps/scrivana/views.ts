import { Archive, Files, FileText, Star } from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/**
 * Every place of the app but the documents themselves, which stand right below its address. A place
 * shows once a folder beside this file lists a screen for it in its own `views.ts`.
 */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'documents', label: 'Documents', icon: Files, ownsTitle: true },
      { key: 'starred', label: 'Starred', icon: Star, ownsTitle: true },
      { key: 'archive', label: 'Archive', icon: Archive, ownsTitle: true },
      {
        key: 'document',
        label: 'Document',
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
