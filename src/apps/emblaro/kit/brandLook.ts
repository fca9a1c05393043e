/*
 * Works out the look that the brand's screens share, from settings kept on the device, the current
 * workspace and its active logo. useBrandLook merges them on each render: stored values pass
 * through as they are, while the name is chosen from several sources. Changes go back into the
 * same device record.
 */
import type { CSSProperties } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { readNumber, readObject, readOneOf, readText } from '#lib/read.ts'
import { useActiveBrandLogo } from '../logos/activeLogo.ts'

export const shapes: Record<string, { label: string; style: CSSProperties }> = {
  rounded: { label: 'Rounded', style: { borderRadius: '22%' } },
  circle: { label: 'Circle', style: { borderRadius: '50%' } },
  square: { label: 'Square', style: { borderRadius: 0 } },
  hexagon: {
    label: 'Hexagon',
    style: { clipPath: 'polygon(25% 5%, 75% 5%, 100% 50%, 75% 95%, 25% 95%, 0 50%)' },
  },
}

/**
 * The own scheme has no iconColor, since the mark keeps its colours there. Code that reads
 * iconColor has to allow for its absence.
 */
export const schemes = {
  own: { label: 'Its own colours', textColor: '#171717', ground: '#ffffff' },
  dark: { label: 'Dark on light', iconColor: '#171717', textColor: '#171717', ground: '#ffffff' },
  light: { label: 'Light on dark', iconColor: '#ffffff', textColor: '#ffffff', ground: '#171717' },
} as const
export type SchemeId = keyof typeof schemes

export interface VariantSettings {
  brandName: string
  /** In pixels. */
  size: number
  /** The mark's share of the size, in percent. */
  markScale: number
  letterSpacing: number
  fontWeight: string
  backgroundMode: 'none' | 'solid'
  backgroundColor: string
  /**
   * A key of shapes, but read as free text, so an unknown key can come back from storage.
   */
  shape: string
  scheme: SchemeId
}

interface StoredLook extends VariantSettings {
  /** The workspace whose name it is: others have their own. */
  nameOf: string
}

const record = deviceRecord<StoredLook>({
  key: 'emblaro-variant-settings',
  // Reads field by field with a default for each, so a record that lacks a newer field still gives
  // a full look.
  read: (stored) => {
    const from = readObject(stored)
    return {
      brandName: readText(from.brandName, ''),
      nameOf: readText(from.nameOf, ''),
      size: readNumber(from.size, 120),
      markScale: readNumber(from.markScale, 60),
      letterSpacing: readNumber(from.letterSpacing, 0),
      fontWeight: readText(from.fontWeight, '600'),
      backgroundMode: readOneOf(from.backgroundMode, ['none', 'solid'], 'none'),
      backgroundColor: readText(from.backgroundColor, '#eef2ff'),
      shape: readText(from.shape, 'rounded'),
      scheme: readOneOf(from.scheme, ['own', 'dark', 'light'], 'own'),
    }
  },
})

/** How the company's logo and name stand together, on this device. */
export function useBrandLook() {
  const stored = useDeviceRecord(record)
  const { currentWorkspace } = useWorkspace()
  const { activeLogo, isLoading } = useActiveBrandLogo()
  const workspaceId = currentWorkspace?.id ?? ''
  // A typed name counts only in the workspace it was typed in. Elsewhere, or when it was emptied,
  // the next line falls back to the logo's name, then the company's, then a fixed text.
  const ownName = stored.nameOf === workspaceId && stored.brandName
  const brandName = ownName || activeLogo?.name || companyNameOf(currentWorkspace) || 'Your company'
  return {
    settings: { ...stored, brandName },
    markup: activeLogo?.svg_code,
    isLoading,
    // Starts from the record as it is at the call, not as last rendered. The workspace is noted
    // only when the name changes: resizing in workspace B leaves a name typed in A belonging to A,
    // while typing a name in B replaces it.
    change: (changed: Partial<VariantSettings>) =>
      record.set({
        ...record.get(),
        ...changed,
        ...(changed.brandName !== undefined && { nameOf: workspaceId }),
      }),
  }
}
