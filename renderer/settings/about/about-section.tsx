import type { SectionProps } from '../sections.ts';
import { SettingsRows } from '../settings-row.tsx';
import { NoteTrashSection } from './note-trash-section.tsx';

export function AboutSection({ onClose }: SectionProps) {
  return (
    <SettingsRows>
      <NoteTrashSection onClose={onClose} />
    </SettingsRows>
  );
}
