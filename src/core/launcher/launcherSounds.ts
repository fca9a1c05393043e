import type { LauncherConfig } from './launcherConfig.ts'

export type LauncherSound = 'hover' | 'open' | 'close' | 'select'

/** Each sound is one tone that glides from a pitch to another, in hertz, and fades out. */
const tones: Record<LauncherSound, { from: number; to: number; seconds: number; gain: number }> = {
  hover: { from: 1400, to: 1300, seconds: 0.025, gain: 0.12 },
  open: { from: 260, to: 620, seconds: 0.16, gain: 0.35 },
  close: { from: 520, to: 240, seconds: 0.11, gain: 0.35 },
  select: { from: 660, to: 880, seconds: 0.09, gain: 0.35 },
}

let speaker: AudioContext | undefined

/** Plays the launcher's sounds as loud as the settings say, and not at all while they are off. */
export function createSoundPlayer(
  settings: Pick<LauncherConfig['feedbackConfig'], 'soundEnabled' | 'soundVolume'>,
) {
  return (sound: LauncherSound): void => {
    if (!settings.soundEnabled || settings.soundVolume <= 0) return
    // A page is mute until it was first used; what it played till then would all sound at once.
    if (!navigator.userActivation?.hasBeenActive) return
    speaker ??= new AudioContext()
    void speaker.resume()
    const { from, to, seconds, gain } = tones[sound]
    const start = speaker.currentTime
    const tone = speaker.createOscillator()
    const loudness = speaker.createGain()
    tone.frequency.setValueAtTime(from, start)
    tone.frequency.exponentialRampToValueAtTime(to, start + seconds)
    loudness.gain.setValueAtTime((gain * settings.soundVolume) / 100, start)
    loudness.gain.exponentialRampToValueAtTime(0.0001, start + seconds)
    tone.connect(loudness).connect(speaker.destination)
    tone.start(start)
    tone.stop(start + seconds)
  }
}

/** A short tap on devices that can vibrate. */
export function tap(settings: Pick<LauncherConfig['feedbackConfig'], 'hapticEnabled'>): void {
  if (settings.hapticEnabled) navigator.vibrate?.(10)
}
