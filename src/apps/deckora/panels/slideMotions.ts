/*
 * Holds the names and values behind slide transitions, element effects and gradient swatches, as
 * plain data without logic.
 */
import type { TargetAndTransition } from 'motion/react'

/**
 * `as const` keeps the ids as literal types, so the transition picker's options are typed by them.
 */
export const transitionNames = [
  ['none', 'None'],
  ['fade', 'Fade'],
  ['slide', 'Slide'],
  ['zoom', 'Zoom'],
  ['flip', 'Flip'],
  ['push', 'Push'],
  ['morph', 'Morph'],
] as const

/** Where an element comes from and goes to, by the name of its effect. */
export const elementMotions: Readonly<Record<string, TargetAndTransition>> = {
  fade: { opacity: 0 },
  rise: { opacity: 0, y: 60 },
  fall: { opacity: 0, y: -60 },
  left: { opacity: 0, x: -120 },
  right: { opacity: 0, x: 120 },
  zoom: { opacity: 0, scale: 0.6 },
  pop: { opacity: 0, scale: 1.3 },
  flip: { opacity: 0, rotateY: 90 },
  blur: { opacity: 0, filter: 'blur(20px)' },
}
/**
 * Has a neutral value for each property that an effect above sets, so a new property needs one
 * here too. 'blur(0px)' matches the form of 'blur(20px)', which lets the two blend.
 */
export const atRest: TargetAndTransition = {
  opacity: 1,
  x: 0,
  y: 0,
  scale: 1,
  rotateY: 0,
  filter: 'blur(0px)',
}

/**
 * The labels serve as React keys in the background panel, so they must differ.
 */
export const gradientPresets: readonly (readonly [label: string, value: string])[] = [
  ['Sky', 'linear-gradient(135deg, #DBEAFE 0%, #EFF6FF 100%)'],
  ['Dawn', 'linear-gradient(135deg, #FEF3C7 0%, #FCE7F3 100%)'],
  ['Mint', 'linear-gradient(135deg, #D1FAE5 0%, #E0F2FE 100%)'],
  ['Ocean', 'linear-gradient(135deg, #0EA5E9 0%, #1E3A8A 100%)'],
  ['Violet', 'linear-gradient(135deg, #7C3AED 0%, #DB2777 100%)'],
  ['Ember', 'linear-gradient(135deg, #F59E0B 0%, #B91C1C 100%)'],
  ['Forest', 'linear-gradient(135deg, #10B981 0%, #064E3B 100%)'],
  ['Night', 'linear-gradient(135deg, #1E293B 0%, #020617 100%)'],
]
