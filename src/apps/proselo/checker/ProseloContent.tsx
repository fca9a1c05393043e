import { Copy, Eraser, History } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { usePlatform } from '#core/ui/platform.ts'
import { toast } from '#core/ui/toast.tsx'
import { CheckedBy } from '#core/writing/CheckedBy.tsx'
import { detectTextDirection, getLanguageDirection } from '#lib/writing/proselo.ts'
import { HistorySheet } from '../history/HistorySheet.tsx'
import { useCheckHistory } from '../history/useCheckHistory.ts'
import { LanguagePicker } from './LanguagePicker.tsx'
import { MarkedText } from './MarkedText.tsx'
import { ModelPicker } from './ModelPicker.tsx'
import { ResultsPanel } from './ResultsPanel.tsx'
import { ShortcutHint } from './ShortcutHint.tsx'
import { TextInputPanel } from './TextInputPanel.tsx'
import { useCheckerShortcuts } from './useCheckerShortcuts.ts'
import { useTextCheck } from './useTextCheck.ts'

/** A text to write or paste, and beside it what there is to mend. */
export default function ProseloContent() {
  const check = useTextCheck()
  const { text, language, analysis, checked, settings, selectedIssueId } = check
  const { history, toggleFavorite, removeEntry, clearHistory } = useCheckHistory()
  const [isHistoryOpen, setHistoryOpen] = useState(false)
  const { mod, shift } = usePlatform()

  const copy = async () => {
    if (!text) return
    await copyText(text, 'Text copied')
  }
  const clear = () => {
    if (!text) return
    check.change('')
    toast.message('Text cleared', { action: { label: 'Undo', onClick: () => check.change(text) } })
  }
  useCheckerShortcuts({
    onAnalyze: () => void check.analyze(),
    onFixAll: check.fixAll,
    onClear: clear,
    onCopy: () => void copy(),
  })

  const issues = analysis?.issues ?? []
  const textDirection =
    language === 'auto' || !text ? detectTextDirection(text) : getLanguageDirection(language)
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3 p-4">
      <div className="flex flex-wrap items-center gap-2">
        <LanguagePicker value={language} onChange={check.setLanguage} />
        <ModelPicker value={check.model} onChange={check.setModel} />
        <span className="flex-1" />
        <IconButton icon={Copy} label="Copy text" disabled={!text} onClick={copy} />
        <IconButton icon={Eraser} label="Clear text" disabled={!text} onClick={clear} />
        <IconButton icon={History} label="History" onClick={() => setHistoryOpen(true)} />
      </div>
      <div className="flex min-h-0 flex-1 gap-4 max-md:flex-col">
        <TextInputPanel
          inputText={text}
          onInputChange={check.change}
          textDirection={textDirection}
          isAnalyzing={check.isAnalyzing}
          analysis={settings.showReadability ? analysis : undefined}
          hasIssues={issues.length > 0}
          onAnalyze={() => void check.analyze()}
          onEditText={() => check.change(text)}
          renderHighlightedText={() => (
            <span data-issue-style={settings.highlightStyle}>
              <MarkedText
                text={text}
                issues={issues}
                selectedIssueId={selectedIssueId}
                onSelectIssue={check.selectIssue}
              />
            </span>
          )}
        />
        <section
          aria-label="Results"
          // Reaches into the space around it, or the glow of the score would be cut off.
          className="-mx-4 -mt-4 w-96 shrink-0 overflow-y-auto px-4 pt-4 max-md:m-0 max-md:w-full max-md:flex-1 max-md:p-0 max-lg:w-84"
        >
          {check.error && !check.isAnalyzing && (
            <AiNotice error={check.error} onRetry={check.analyze} className="mb-4">
              Without one, only English can be checked.
            </AiNotice>
          )}
          {/* A check that failed says nothing of how good the text is. */}
          {(!check.error || check.isAnalyzing || analysis) && (
            <ResultsPanel
              isAnalyzing={check.isAnalyzing}
              analysis={analysis}
              issues={issues}
              summary={checked && !checked.isRecalled && <CheckedBy {...checked} />}
              isRough={checked !== undefined && !checked.isRecalled && !checked.model}
              selectedIssueId={selectedIssueId}
              onSelectIssue={check.selectIssue}
              onApplyFix={check.fix}
              onIgnoreIssue={check.ignore}
              onFixAll={check.fixAll}
              textDirection={textDirection}
            />
          )}
        </section>
      </div>
      <div className="flex flex-wrap gap-x-5 gap-y-1">
        <ShortcutHint keys={[mod, 'Enter']} action="Check" />
        <ShortcutHint keys={[mod, shift, 'F']} action="Fix all" />
        <ShortcutHint keys={[mod, shift, 'C']} action="Copy" />
        <ShortcutHint keys={['Esc']} action="Clear" />
      </div>
      <HistorySheet
        open={isHistoryOpen}
        onOpenChange={setHistoryOpen}
        history={history}
        onSelectEntry={check.open}
        onToggleFavorite={toggleFavorite}
        onRemoveEntry={removeEntry}
        onClearHistory={clearHistory}
      />
    </div>
  )
}
