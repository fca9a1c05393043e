import { DesktopWindowBar } from '#core/desktop/DesktopWindowBar.tsx'
import { EquityLoadingScreen } from './EquityLoadingScreen.tsx'
import { isEquityProduct, ProductSign } from './product.tsx'

/** Fills the window while something loads. What is ready quickly never shows it. */
export function RouteLoader({ message }: { message?: string }) {
  return (
    <>
      <DesktopWindowBar />
      {isEquityProduct() ? (
        <EquityLoadingScreen message={message} />
      ) : (
        <div
          role="status"
          className="flex h-dvh animate-appear-late flex-col items-center justify-center gap-4"
        >
          <ProductSign className="size-10 animate-pulse" />
          <p className="text-muted-foreground">
            {message ?? <span className="sr-only">Loading</span>}
          </p>
        </div>
      )}
    </>
  )
}
