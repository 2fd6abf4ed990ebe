/*
 * Draws a fixed card in the lower left corner with a translated title, a description, a confirm
 * button and an illustration beside them. It keeps no state: a press goes to onConfirm, and the
 * parent has to take the card away.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';

/** How to make the system filter what isn't speech, with the menu in which that is found. */
export function MicModeBanner({ onConfirm }: { onConfirm: () => void }) {
  const { t } = useTranslation('common');
  // The translation marks bold words with pairs of double asterisks, so after the split the odd
  // pieces are the bold ones. "Open **this menu** now" gives "Open ", "this menu" and " now", and
  // index 1 is drawn bold. A text that begins with a bold word still works, for its first piece is
  // then empty.
  const parts = t('micModeBannerDescription').split('**');
  return (
    <aside className="fixed bottom-4 left-4 z-50 flex h-44 overflow-hidden rounded-xl bg-popover text-popover-foreground shadow-overlay">
      <div className="flex w-[200px] flex-col gap-1 p-3.5">
        <h2 className="font-semibold text-sm leading-snug">{t('micModeBannerTitle')}</h2>
        <p className="break-words-whole text-muted-foreground text-xs leading-snug">
          {parts.map((part, index) =>
            index % 2 === 1 ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text
              <b key={index} className="font-semibold text-foreground">
                {part}
              </b>
            ) : (
              part
            ),
          )}
        </p>
        <Button size="sm" className="mt-auto h-7 self-start" onClick={onConfirm}>
          {t('confirm')}
        </Button>
      </div>
      <MicModeIllustration />
    </aside>
  );
}

/** The end of the menu bar, with the menu of the microphone open. */
function MicModeIllustration() {
  // The three rows start at y 58, 90 and 122, and each centres its circle and its bar 12 below
  // that. Only row 0 is highlighted. The tick is drawn last, so that it lies over the circle, and
  // its path has fixed coordinates around (64, 70), which is that circle's centre (58 + 12);
  // whoever moves the first row must move the tick too. A further row also needs a width in the
  // list that is read by index.
  return (
    <svg viewBox="0 0 200 176" className="h-full bg-muted" role="img" aria-label="마이크 모드 안내">
      <rect width="200" height="18" className="fill-foreground/10" />
      <rect x="112" y="3" width="22" height="12" rx="6" fill="#f59e0b" />
      <rect x="121" y="5" width="4" height="6" rx="2" fill="#fff" />
      <path d="M119.5 9a3.5 3.5 0 0 0 7 0M123 12.5v1.5" stroke="#fff" strokeWidth="0.9" fill="none" />
      <circle cx="150" cy="9" r="4" className="fill-foreground/30" />
      <rect x="162" y="6" width="26" height="6" rx="3" className="fill-foreground/30" />
      <rect x="40" y="24" width="140" height="136" rx="10" className="fill-card stroke-border" />
      <rect x="54" y="38" width="64" height="7" rx="3.5" className="fill-foreground/50" />
      {[58, 90, 122].map((y, index) => (
        <g key={y}>
          {index === 0 && (
            <rect x="48" y={y - 3} width="124" height="30" rx="7" className="fill-primary/15" />
          )}
          <circle cx="64" cy={y + 12} r="8" className={index === 0 ? 'fill-primary' : 'fill-foreground/15'} />
          <rect
            x="80"
            y={y + 8.5}
            width={[48, 72, 60][index]}
            height="7"
            rx="3.5"
            className={index === 0 ? 'fill-foreground/70' : 'fill-foreground/25'}
          />
        </g>
      ))}
      <path
        d="M60.5 70.2l2.5 2.5 4.6-5"
        className="stroke-primary-foreground"
        strokeWidth="1.8"
        fill="none"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
