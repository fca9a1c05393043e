import { Dialog } from '@base-ui/react/dialog'
import { cn } from '#core/ui/cn.ts'
import type { LauncherConfig } from './launcherConfig.ts'

const blur = {
  none: '',
  light: 'backdrop-blur-xs',
  medium: 'backdrop-blur-md',
  heavy: 'backdrop-blur-2xl',
}

const wash = (color: string, strength: number) =>
  `color-mix(in oklab, var(${color}) ${strength}%, var(--background))`

/** What each style paints over the page. */
export const backgroundStyles: Record<LauncherConfig['backgroundConfig']['style'], string> = {
  solid: 'var(--background)',
  gradient: `linear-gradient(160deg, var(--background) 30%, ${wash('--primary', 22)})`,
  mesh: [
    `radial-gradient(at 15% 20%, ${wash('--chart-5', 20)}, transparent 55%)`,
    `radial-gradient(at 85% 15%, ${wash('--chart-4', 20)}, transparent 50%)`,
    `radial-gradient(at 60% 95%, ${wash('--chart-7', 18)}, transparent 55%)`,
    'var(--background)',
  ].join(', '),
  particle: `radial-gradient(circle, ${wash('--muted-foreground', 40)} 1px, transparent 1.5px) 0 0 / 28px 28px, var(--background)`,
  'blur-only': 'transparent',
}

/** Stands between the page and the launcher. */
export function OverlayBackground({ settings }: { settings: LauncherConfig['backgroundConfig'] }) {
  // Blurring a whole window is work, and wasted where nothing shines through.
  const seeThrough = settings.style === 'blur-only' || settings.overlayOpacity < 100
  return (
    <Dialog.Backdrop
      className={cn(
        'fixed inset-0 z-50 transition-opacity duration-150 data-ending-style:opacity-0 data-starting-style:opacity-0',
        seeThrough && blur[settings.backdropBlur],
      )}
    >
      <div
        className="size-full"
        style={{
          background: backgroundStyles[settings.style],
          opacity: settings.overlayOpacity / 100,
        }}
      />
    </Dialog.Backdrop>
  )
}
