import { useTranslation } from 'react-i18next';
import { type FolderKeywords, mergeKeywordPrompt } from '#shared/notes/keywords.ts';

/** What a note or folder takes over from the folders around it. */
export function InheritedFolderKeywordsList({ items }: { items: readonly FolderKeywords[] }) {
  const { t } = useTranslation('sidebar');
  if (items.length === 0) return null;
  return (
    <div className="grid gap-1 rounded-md bg-muted px-3 py-2 text-muted-foreground text-xs">
      <p className="font-medium">{t('inheritedFolderKeywords')}</p>
      <ul className="grid max-h-24 gap-0.5 overflow-y-auto">
        {items.map(({ folderName, keywords }, depth) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two folders above each other may have the same name
          <li key={depth} className="break-words">
            <b className="font-semibold text-foreground">{folderName}</b>
            {` · ${mergeKeywordPrompt([keywords], Number.POSITIVE_INFINITY) ?? ''}`}
          </li>
        ))}
      </ul>
    </div>
  );
}
