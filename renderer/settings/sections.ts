import type { ParseKeys } from 'i18next';
import { type LucideIcon, Settings2, Zap } from 'lucide-react';
import type { ComponentType } from 'react';
import { AutomationsSection } from '#renderer/automations/list/automations-section.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { GeneralSection } from './general/general-section.tsx';

export interface SectionProps {
  /** Closes the whole dialog, for what goes on elsewhere in the window. */
  onClose(): void;
}

export interface SettingsSection {
  id: string;
  icon: LucideIcon;
  labelKey: ParseKeys<'common'>;
  Content: ComponentType<SectionProps>;
  /** A mark behind the title. */
  isBeta?: boolean;
  /** Listed only while this device is set up to sync. */
  needsSync?: boolean;
}

/**
 * The sections in the order of the list. A section joins with a line, and what has no service behind it stays out:
 *
 *     ...(bootstrap.services.has('integrations') ? [{ id: 'calendar', … }] : []),
 */
export const SECTIONS: readonly SettingsSection[] = [
  { id: 'general', icon: Settings2, labelKey: 'settingsGeneral', Content: GeneralSection },
  ...(availableFeatures.automations
    ? [
        {
          id: 'automations',
          icon: Zap,
          labelKey: 'settingsAutomations',
          Content: AutomationsSection,
        } as const,
      ]
    : []),
];
