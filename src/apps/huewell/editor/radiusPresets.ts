import { RADIUS_PRESETS } from '#core/theme/skins.ts'

/** The preset that a free radius comes close to, or the usual one. */
export function presetNear(base: number): string {
  const nearest = RADIUS_PRESETS.reduce((best, preset) =>
    Math.abs(preset.value - base) < Math.abs(best.value - base) ? preset : best,
  )
  return Math.abs(nearest.value - base) <= 2 ? nearest.id : 'rounded'
}

/** What is marked as chosen: where no preset has the skin's name, the third. */
export const markedPreset = (preset: string): string | undefined =>
  (RADIUS_PRESETS.find(({ id }) => id === preset) ?? RADIUS_PRESETS[2])?.id
