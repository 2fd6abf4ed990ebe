/*
 * Collects the translated labels for Streamdown's controls in one object under the keys that it
 * expects. Downloads and copies in several formats share one phrase each, into which the name of
 * the format is put, so a translator writes "download as" once for SVG, PNG and MMD. "Close" is
 * the text of the link dialog, and "copied" that of the button below an answer.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { StreamdownTranslations } from 'streamdown';

/** What the controls of code, tables, diagrams and links in an answer say. Names of formats are the same everywhere. */
export function useMarkdownControlTexts(): Partial<StreamdownTranslations> {
  const { t } = useTranslation('chat');
  // The object stays the same until `t` changes, so drawing an answer again doesn't hand
  // Streamdown new translations each time.
  return useMemo(
    () => ({
      close: t('externalLink.close'),
      copied: t('copied'),
      copyCode: t('streamdown.copyCode'),
      downloadFile: t('streamdown.downloadFile'),
      downloadImage: t('streamdown.downloadImage'),
      imageNotAvailable: t('streamdown.imageNotAvailable'),
      viewFullscreen: t('streamdown.viewFullscreen'),
      exitFullscreen: t('streamdown.exitFullscreen'),
      downloadDiagram: t('streamdown.downloadDiagram'),
      downloadDiagramAsSvg: t('streamdown.downloadDiagramAs', { format: 'SVG' }),
      downloadDiagramAsPng: t('streamdown.downloadDiagramAs', { format: 'PNG' }),
      downloadDiagramAsMmd: t('streamdown.downloadDiagramAs', { format: 'MMD' }),
      copyTable: t('streamdown.copyTable'),
      copyTableAsMarkdown: t('streamdown.copyTableAs', { format: 'Markdown' }),
      copyTableAsCsv: t('streamdown.copyTableAs', { format: 'CSV' }),
      copyTableAsTsv: t('streamdown.copyTableAs', { format: 'TSV' }),
      downloadTable: t('streamdown.downloadTable'),
      downloadTableAsCsv: t('streamdown.downloadTableAs', { format: 'CSV' }),
      downloadTableAsMarkdown: t('streamdown.downloadTableAs', { format: 'Markdown' }),
      mermaidAriaLabel: t('streamdown.diagram'),
    }),
    [t],
  );
}
