/*
 * Holds two separate sources of icon style: the person's own settings, kept in a device record,
 * and the pack style, a variable of this module that components follow through
 * useSyncExternalStore. Each has its own hook, and neither changes the other; which one wins is
 * for the caller to settle.
 */
import { useMemo, useSyncExternalStore } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { readBoolean, readObject, readOneOf } from '#lib/read.ts'
import { type IconStyle, iconStyles } from './iconNames.ts'

export interface IconDisplaySettings {
  style: IconStyle
  monochrome: boolean
  preferFilled: boolean
}

/** How this person likes to see icons, on the whole page. */
const settings = deviceRecord<IconDisplaySettings>({
  key: 'orvane-icon-display',
  // Each field is read by itself with its own fallback, so one unusable field doesn't cost the
  // others.
  read: (stored) => {
    const { style, monochrome, preferFilled } = readObject(stored)
    return {
      style: readOneOf(style, iconStyles, 'auto'),
      monochrome: readBoolean(monochrome, false),
      preferFilled: readBoolean(preferFilled, false),
    }
  },
})

export function useIconDisplaySettings() {
  const current = useDeviceRecord(settings)
  return useMemo(() => {
    // Merges into what the record holds at the moment of the call, not into the values of the last
    // render. Two setters called one after the other therefore both take effect.
    const change = (changed: Partial<IconDisplaySettings>) =>
      settings.set({ ...settings.get(), ...changed })
    return {
      ...current,
      setStyle: (style: IconStyle) => change({ style }),
      setMonochrome: (monochrome: boolean) => change({ monochrome }),
      setPreferFilled: (preferFilled: boolean) => change({ preferFilled }),
      resetToDefaults: () => change({ style: 'auto', monochrome: false, preferFilled: false }),
    }
  }, [current])
}

/**
 * Lives only as long as the page does: after a reload it is 'auto' until setPackStyle is called
 * again.
 */
let packStyle: IconStyle = 'auto'
const listeners = new Set<() => void>()

/** The style that the suite's look gives to icons; whoever chose one for themselves keeps that. */
export function setPackStyle(style: IconStyle): void {
  if (style === packStyle) return
  packStyle = style
  for (const listener of listeners) listener()
}

export const usePackStyle = (): IconStyle =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    () => packStyle,
  )
