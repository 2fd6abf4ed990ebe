/*
 * Warns while the transcription context reports a lost microphone, and offers a menu of the others
 * to go on with. The banner keeps no state about the loss: it comes and goes with
 * `micDisconnection`. A choice in the menu is sent over the bridge, and only a failed switch is
 * reported here, as a toast.
 */
import { ChevronDown, MicOff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useTranscription } from '../transcription-provider.tsx';
import { useMicrophones } from '../use-microphones.ts';
import { Banner } from './banner.tsx';

/** The recording hears nothing until its microphone is back or another one takes its place. */
export function MicDisconnectedBanner() {
  const { t } = useTranslation('transcript');
  const { micDisconnection } = useTranscription();
  if (!micDisconnection) return null;
  const { deviceName } = micDisconnection;
  return (
    <Banner tone="warning" icon={<MicOff aria-hidden />} title={t('micDisconnectedTitle')}>
      <p className="text-muted-foreground">{t('micDisconnectedDescription')}</p>
      {deviceName && (
        <p className="text-muted-foreground text-xs">
          {t('micDisconnectedWaitingFor', { device: deviceName })}
        </p>
      )}
      <OtherMicrophones />
    </Banner>
  );
}

function OtherMicrophones() {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  // Held here instead of inside the menu, because the microphone hook is given the same flag.
  const [isOpen, setOpen] = useState(false);
  const { devices } = useMicrophones(isOpen);
  const switchTo = async (id: string) => {
    // biome-ignore lint/correctness/useHookAtTopLevel: a question to the core, named by its contract
    const isHearing = await api.transcription.useMicrophone(id).catch(() => false);
    // A rejected call has been turned into false above, so a refusal and a broken call both end in
    // this one toast. After a success nothing is done here: the banner goes once the context drops
    // the disconnection.
    if (!isHearing) showErrorToast(t('micDisconnectedSwitchFailed'));
  };
  return (
    <DropdownMenu modal={false} open={isOpen} onOpenChange={setOpen}>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" size="sm" className="mt-1">
          {t('micDisconnectedUseOther')}
          <ChevronDown aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        {devices.map(({ id, name }) => (
          <DropdownMenuItem key={id} onSelect={() => switchTo(id)}>
            {name}
          </DropdownMenuItem>
        ))}
        {devices.length === 0 && (
          <DropdownMenuItem disabled>{tCommon('noMicrophonesFound')}</DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
