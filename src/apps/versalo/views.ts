/*
 * Lists the sections of the app in three groups, the first without a label, and joins them with
 * the screens that the feature folders declare in their own views.ts.
 */
import {
  BookA,
  BookOpenText,
  ChartNoAxesColumn,
  Database,
  FolderOpen,
  ListChecks,
  TextSearch,
} from 'lucide-react'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'

/**
 * The glob reaches folders directly beneath this one and no deeper. Being eager, it reads the
 * small lists at once, while a screen such as the glossary's still waits behind its own import.
 * That list says at 'glossary', the same word as the key here, so the two should be changed
 * together.
 */
export const views = withScreens(
  [
    {
      views: [
        { key: 'projects', label: 'Projects', icon: FolderOpen },
        {
          key: 'editor',
          label: 'Editor',
          icon: BookA,
          isFull: true,
          isUnlisted: true,
          ownsTitle: true,
        },
      ],
    },
    {
      label: 'Resources',
      views: [
        { key: 'translation-memory', label: 'Translation memory', icon: Database },
        { key: 'glossary', label: 'Glossary', icon: BookOpenText },
        { key: 'concordance', label: 'Concordance', icon: TextSearch },
      ],
    },
    {
      label: 'Quality',
      views: [
        { key: 'qa-checks', label: 'QA checks', icon: ListChecks },
        { key: 'analytics', label: 'Analytics', icon: ChartNoAxesColumn },
      ],
    },
  ],
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
