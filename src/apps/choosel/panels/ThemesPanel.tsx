import { WandSparkles } from 'lucide-react'
import { defaultConfig, hasSettings, type LauncherConfig } from '#core/launcher/launcherConfig.ts'
import { backgroundStyles } from '#core/launcher/OverlayBackground.tsx'
import { ChoiceCard } from '../parts/ChoiceCard.tsx'
import type { ConfigPanelProps } from './configGroup.ts'

type Look = Pick<
  LauncherConfig,
  'transitionStyle' | 'backgroundConfig' | 'cardStyle' | 'animationConfig'
>

const { transitionStyle, backgroundConfig, cardStyle, animationConfig } = defaultConfig
const calm: Look = { transitionStyle, backgroundConfig, cardStyle, animationConfig }

const themes: { name: string; description: string; look: Look }[] = [
  { name: 'Calm', description: 'Plain ground, little movement', look: calm },
  {
    name: 'Dense',
    description: 'Small cards, no waiting',
    look: {
      ...calm,
      transitionStyle: 'instant',
      cardStyle: { size: 'compact', showDescriptions: false },
    },
  },
  {
    name: 'Glass',
    description: 'Your work shines through',
    look: {
      ...calm,
      transitionStyle: 'fade',
      backgroundConfig: {
        style: 'gradient',
        overlayOpacity: 85,
        backdropBlur: 'medium',
        accentGlow: false,
      },
    },
  },
  {
    name: 'Vivid',
    description: 'Large icons, color and bounce',
    look: {
      transitionStyle: 'bounce',
      backgroundConfig: {
        style: 'mesh',
        overlayOpacity: 100,
        backdropBlur: 'none',
        accentGlow: true,
      },
      cardStyle: { size: 'large', showDescriptions: true },
      animationConfig: { staggerSpeed: 'normal', hoverIntensity: 'playful' },
    },
  },
]

/** Ready-made looks. Each sets what the other panels change one by one. */
export function ThemesPanel({ config, updateConfig }: ConfigPanelProps) {
  return (
    <ChoiceCard
      icon={WandSparkles}
      title="Themes"
      description="A complete look in one step. You can fine-tune it afterwards."
      value={themes.find(({ look }) => hasSettings(config, look))?.name ?? ''}
      onChange={(name) => {
        const theme = themes.find((candidate) => candidate.name === name)
        if (theme) updateConfig(theme.look)
      }}
      options={themes.map(({ name, description, look }) => ({
        value: name,
        label: name,
        description,
        preview: () => (
          <span
            aria-hidden
            style={{ background: backgroundStyles[look.backgroundConfig.style] }}
            className="flex h-16 w-full flex-wrap content-center justify-center gap-1 rounded-sm border p-2"
          >
            {['bg-chart-4', 'bg-chart-2', 'bg-chart-5', 'bg-chart-3'].map((color) => (
              <span
                key={color}
                className={`${color} rounded-sm ${{ compact: 'size-2.5', normal: 'size-3.5', large: 'size-5' }[look.cardStyle.size]}`}
              />
            ))}
          </span>
        ),
      }))}
      className="grid-cols-2 lg:grid-cols-4"
    />
  )
}
