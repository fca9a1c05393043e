import { createSoundPlayer, tap } from '#core/launcher/launcherSounds.ts'
import type { ProseloSettings } from '#lib/writing/settings.ts'

const colors = ['#10b981', '#06b6d4', '#6366f1', '#f59e0b', '#ec4899']
const volume = 60

/** Small signs that something was done, as far as the writer wants them. */
export function signal(settings: ProseloSettings, what: 'fixed' | 'done'): void {
  tap(settings)
  createSoundPlayer({ soundEnabled: settings.soundEnabled, soundVolume: volume })(
    what === 'done' ? 'open' : 'select',
  )
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  if (what === 'done' && settings.confettiEnabled && settings.animations && !isCalm) {
    throwConfetti()
  }
}

function throwConfetti() {
  for (let i = 0; i < 60; i++) {
    const piece = document.createElement('span')
    piece.setAttribute('aria-hidden', 'true')
    piece.style.cssText = `position:fixed;z-index:60;pointer-events:none;top:35%;left:50%;width:7px;height:11px;border-radius:1px;background:${colors[i % colors.length]}`
    document.body.append(piece)
    const angle = Math.random() * Math.PI * 2
    const reach = 120 + Math.random() * 260
    const x = Math.cos(angle) * reach
    const y = Math.sin(angle) * reach * 0.6 - 120
    const turn = Math.random() * 720 - 360
    piece
      .animate(
        [
          { transform: 'none', opacity: 1 },
          {
            transform: `translate(${x}px, ${y}px) rotate(${turn / 2}deg)`,
            opacity: 1,
            offset: 0.4,
          },
          { transform: `translate(${x * 1.2}px, ${y + 420}px) rotate(${turn}deg)`, opacity: 0 },
        ],
        { duration: 1400 + Math.random() * 600, easing: 'cubic-bezier(0.2, 0.6, 0.4, 1)' },
      )
      .finished.finally(() => piece.remove())
  }
}
