import type { ThemePreset } from '#lib/forms/theme.ts'

/** Looks that go together. */
export const themePresets: readonly ThemePreset[] = [
  { name: 'Indigo', theme: { primaryColor: '#6366f1', backgroundColor: '#ffffff' } },
  {
    name: 'Paper',
    theme: {
      primaryColor: '#b45309',
      backgroundColor: '#fdf8ef',
      fontFamily: 'Lora',
      questionColor: '#44312a',
      borderRadius: '6px',
    },
  },
  {
    name: 'Meadow',
    theme: { primaryColor: '#15803d', backgroundColor: '#f3faf4', fontFamily: 'Nunito' },
  },
  {
    name: 'Lagoon',
    theme: {
      primaryColor: '#0e7490',
      backgroundColor: '#effafc',
      buttonColorMode: 'gradient',
      buttonGradientStart: '#0e7490',
      buttonGradientEnd: '#1d4ed8',
    },
  },
  {
    name: 'Rose',
    theme: { primaryColor: '#be185d', backgroundColor: '#fff5f8', borderRadius: '20px' },
  },
  {
    name: 'Press',
    theme: {
      primaryColor: '#111827',
      backgroundColor: '#ffffff',
      fontFamily: 'IBM Plex Sans',
      borderRadius: '0px',
    },
  },
  {
    name: 'Midnight',
    theme: {
      primaryColor: '#818cf8',
      backgroundColor: '#0f172a',
      darkMode: true,
      questionColor: '#f8fafc',
    },
  },
  {
    name: 'Graphite',
    theme: {
      primaryColor: '#f59e0b',
      backgroundColor: '#18181b',
      darkMode: true,
      fontFamily: 'Work Sans',
      questionColor: '#fafafa',
    },
  },
  {
    name: 'Aurora',
    theme: {
      primaryColor: '#a78bfa',
      backgroundColor: '#1a1a2e',
      darkMode: true,
      questionColor: '#f5f3ff',
      buttonColorMode: 'gradient',
      buttonGradientStart: '#7c3aed',
      buttonGradientEnd: '#0d9488',
      buttonGradientDirection: 'diagonal',
    },
  },
]
