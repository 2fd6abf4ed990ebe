/*
 * Draws an editable list of name and value pairs without keeping any state. Each edit, removal or
 * addition builds a new array and hands it to the parent, which passes it back as the next rows.
 */
import { Plus, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { type DraftRow, newRow } from './server-draft.ts';

/** Names with their values, as many as there are. */
export function RowFields({
  title,
  namePlaceholder,
  isSecret = false,
  rows,
  onChange,
}: {
  title: string;
  /**
   * Also read out, after the title, as the label of each name field.
   */
  namePlaceholder: string;
  /** Values are never shown, stored ones not even to their owner. */
  isSecret?: boolean;
  rows: readonly DraftRow[];
  /**
   * Gets the whole new list, not the one row that changed.
   */
  onChange: (rows: DraftRow[]) => void;
}) {
  const { t } = useTranslation('layout');
  // Finds the row by its key, as names may be empty or occur twice. The other rows are passed on
  // as the same objects.
  const change = (key: string, values: Partial<DraftRow>) =>
    onChange(rows.map((row) => (row.key === key ? { ...row, ...values } : row)));
  // A row with an id belongs to a stored header whose value field starts out empty, so its
  // placeholder differs from that of a new row. Keys stay with their rows, so removing one in the
  // middle leaves the fields of the others in place.
  return (
    <fieldset className="grid min-w-0 gap-1.5">
      <legend className="mb-1.5 font-medium text-sm">{title}</legend>
      {rows.map(({ key, id, name, value }) => (
        <div key={key} className="flex items-center gap-2">
          <TextField
            aria-label={`${title}: ${namePlaceholder}`}
            className="font-mono"
            placeholder={namePlaceholder}
            spellCheck={false}
            value={name}
            onChange={({ target }) => change(key, { name: target.value })}
          />
          <TextField
            aria-label={`${title}: ${t('plugins.mcpForm.value')}`}
            className="font-mono"
            type={isSecret ? 'password' : 'text'}
            autoComplete="off"
            placeholder={t(id ? 'plugins.mcpBundleSecretConfigured' : 'plugins.mcpForm.value')}
            spellCheck={false}
            value={value}
            onChange={({ target }) => change(key, { value: target.value })}
          />
          <IconButton
            label={t('plugins.mcpForm.removeRow', { name })}
            onClick={() => onChange(rows.filter((row) => row.key !== key))}
          >
            <X aria-hidden />
          </IconButton>
        </div>
      ))}
      <Button variant="ghost" size="sm" className="-ml-2 w-fit" onClick={() => onChange([...rows, newRow()])}>
        <Plus aria-hidden />
        {t('plugins.mcpForm.addRow')}
      </Button>
    </fieldset>
  );
}
