import { ChartColumn, Film, Image, PersonStanding } from 'lucide-react'
import type { ComponentType } from 'react'
import {
  BellDrawing,
  InputFieldDrawing,
  PaletteDrawing,
  PlugDrawing,
  TargetDrawing,
  WandDrawing,
} from '#core/apps/lineDrawings.tsx'

export type ChooselCategory =
  | 'appearance'
  | 'behavior'
  | 'themes'
  | 'animations'
  | 'background'
  | 'feedback'
  | 'accessibility'
  | 'insights'
  | 'data'
  | 'shortcuts'

export const categories: {
  id: ChooselCategory
  label: string
  icon: ComponentType<{ size?: number }>
}[] = [
  { id: 'appearance', label: 'Appearance', icon: PaletteDrawing },
  { id: 'behavior', label: 'Behavior', icon: TargetDrawing },
  { id: 'themes', label: 'Themes', icon: WandDrawing },
  { id: 'animations', label: 'Animations', icon: Film },
  { id: 'background', label: 'Background', icon: Image },
  { id: 'feedback', label: 'Feedback', icon: BellDrawing },
  { id: 'accessibility', label: 'Accessibility', icon: PersonStanding },
  { id: 'insights', label: 'Insights', icon: ChartColumn },
  { id: 'data', label: 'Data', icon: PlugDrawing },
  { id: 'shortcuts', label: 'Shortcuts', icon: InputFieldDrawing },
]
