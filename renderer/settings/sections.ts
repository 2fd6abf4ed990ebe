/*
 * Lists the sections of the settings with what the dialog needs to show each: an id, an icon, a
 * title key and a component. Sections that hang on a feature or a service are left out when the
 * module loads, so the list stays the same for as long as the window's code runs. Sync is
 * different: its entry is always in the list, and the dialog hides it by `needsSync`, because that
 * can change meanwhile. A new section needs only an entry here, in the place where it should
 * stand.
 */
import type { ParseKeys } from 'i18next';
import {
  AudioLines,
  Bot,
  CalendarDays,
  CircleUser,
  Import,
  Info,
  type LucideIcon,
  Mic,
  RefreshCw,
  Settings2,
  Sparkle,
  Sparkles,
  SquareTerminal,
  Zap,
} from 'lucide-react';
import type { ComponentType } from 'react';
import { bootstrap } from '#bridge/client/window.ts';
import { AutomationsSection } from '#renderer/automations/list/automations-section.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { AboutSection } from './about/about-section.tsx';
import { AccountSection } from './account/account-section.tsx';
import { AgentAppsSection } from './agent-apps/agent-apps-section.tsx';
import { AiSection } from './ai/ai-section.tsx';
import { CalendarSection } from './calendar/calendar-section.tsx';
import { GeneralSection } from './general/general-section.tsx';
import { NoteMigrationPanel } from './migration/note-migration-panel.tsx';
import { QuickTranscribeSection } from './quick-transcribe/quick-transcribe-section.tsx';
import { SpeakerProfilesSection } from './speakers/speaker-profiles-section.tsx';
import { ClaudeSection } from './subscriptions/claude-section.tsx';
import { CodexSection } from './subscriptions/codex-section.tsx';
import { SyncSection } from './sync/sync-section.tsx';

/**
 * The dialog gives these to every section; a component that has no use for them may take no props
 * at all.
 */
export interface SectionProps {
  /** Closes the whole dialog, for what goes on elsewhere in the window. */
  onClose(): void;
}

export interface SettingsSection {
  /**
   * Must be unique, as the dialog finds the section and keys its entry by it. Some ids are also
   * written out elsewhere: the dialog host starts with `general`, and the list marks `about` when
   * an update is ready. Whoever renames one must change it there too.
   */
  id: string;
  icon: LucideIcon;
  /**
   * A key rather than a text, because the list is built once, outside any component; the dialog
   * translates it whenever it draws.
   */
  labelKey: ParseKeys<'common'>;
  /**
   * Mounted only while its section is the chosen one, so its own state is lost when the user goes
   * to another.
   */
  Content: ComponentType<SectionProps>;
  /** A mark behind the title. */
  isBeta?: boolean;
  /** Listed only while this device is set up to sync. */
  needsSync?: boolean;
}

/** What has no service behind it stays out. */
const onlyIf = (isThere: boolean, section: SettingsSection) => (isThere ? [section] : []);

/** The sections in the order of the list. */
export const SECTIONS: readonly SettingsSection[] = [
  { id: 'general', icon: Settings2, labelKey: 'settingsGeneral', Content: GeneralSection },
  { id: 'ai', icon: Sparkles, labelKey: 'settingsAi', Content: AiSection },
  { id: 'quickTranscribe', icon: Mic, labelKey: 'quickTranscribe', Content: QuickTranscribeSection },
  ...onlyIf(availableFeatures.calendar, {
    id: 'calendar',
    icon: CalendarDays,
    labelKey: 'settingsCalendar',
    Content: CalendarSection,
  }),
  ...onlyIf(availableFeatures.automations, {
    id: 'automations',
    icon: Zap,
    labelKey: 'settingsAutomations',
    Content: AutomationsSection,
  }),
  { id: 'agents', icon: Bot, labelKey: 'settingsAgents', Content: AgentAppsSection, isBeta: true },
  { id: 'codex', icon: SquareTerminal, labelKey: 'settingsCodex', Content: CodexSection },
  ...onlyIf(bootstrap.services.has('claude'), {
    id: 'claude',
    icon: Sparkle,
    labelKey: 'settingsClaude',
    Content: ClaudeSection,
  }),
  { id: 'speakers', icon: AudioLines, labelKey: 'settingsSpeakers', Content: SpeakerProfilesSection },
  ...onlyIf(bootstrap.services.has('cloud'), {
    id: 'account',
    icon: CircleUser,
    labelKey: 'settingsAccount',
    Content: AccountSection,
  }),
  { id: 'sync', icon: RefreshCw, labelKey: 'settingsSync', Content: SyncSection, needsSync: true },
  { id: 'migration', icon: Import, labelKey: 'settingsMigration', Content: NoteMigrationPanel },
  { id: 'about', icon: Info, labelKey: 'settingsAbout', Content: AboutSection },
];
