import { useAppLauncher } from '#core/launcher/AppLauncherProvider.tsx'
import type { ChooselCategory } from './categories.tsx'
import { AccessibilityPanel } from './panels/AccessibilityPanel.tsx'
import { AnimationsPanel } from './panels/AnimationsPanel.tsx'
import { AppearancePanel } from './panels/AppearancePanel.tsx'
import { BackgroundPanel } from './panels/BackgroundPanel.tsx'
import { BehaviorPanel } from './panels/BehaviorPanel.tsx'
import { DataPanel } from './panels/data/DataPanel.tsx'
import { FeedbackPanel } from './panels/FeedbackPanel.tsx'
import { InsightsPanel } from './panels/InsightsPanel.tsx'
import { ShortcutsPanel } from './panels/ShortcutsPanel.tsx'
import { ThemesPanel } from './panels/ThemesPanel.tsx'

/** The settings of one category. Every choice takes effect at once. */
export function ChooselContent({ category }: { category: ChooselCategory }) {
  const launcher = useAppLauncher()
  switch (category) {
    case 'appearance':
      return <AppearancePanel {...launcher} />
    case 'behavior':
      return <BehaviorPanel {...launcher} />
    case 'themes':
      return <ThemesPanel {...launcher} />
    case 'animations':
      return <AnimationsPanel {...launcher} />
    case 'background':
      return <BackgroundPanel {...launcher} />
    case 'feedback':
      return <FeedbackPanel {...launcher} />
    case 'accessibility':
      return <AccessibilityPanel {...launcher} />
    case 'insights':
      return <InsightsPanel {...launcher} />
    case 'data':
      return <DataPanel {...launcher} />
    case 'shortcuts':
      return <ShortcutsPanel />
    default:
      return null
  }
}
