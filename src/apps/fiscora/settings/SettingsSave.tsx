import { Button } from '#core/ui/Button.tsx'

interface SettingsSaveProps {
  /** What `useSettingsObject` and its kin give. */
  state: { isDirty: boolean; canSave: boolean; discard: () => void }
  onSave: () => unknown
}

/** The end of a settings page. */
export const SettingsSave = ({
  state: { isDirty, canSave, discard },
  onSave,
}: SettingsSaveProps) => (
  // At the left, where no message covers it.
  <div className="mt-4 flex min-h-8 items-center gap-2">
    {canSave ? (
      <>
        <Button disabled={!isDirty} onClick={onSave}>
          Save
        </Button>
        {isDirty && (
          <Button variant="ghost" onClick={discard}>
            Discard
          </Button>
        )}
      </>
    ) : (
      <p className="text-muted-foreground text-xs">
        Your role in this company doesn’t change these.
      </p>
    )}
  </div>
)
