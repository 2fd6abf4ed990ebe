/*
 * Shows one wiki page in one of three ways: still loading, not readable, or open in an editor.
 * `useWikiPage` supplies the lasting PageText, which does the reading and saving, and a snapshot
 * of its state, which makes the view draw again. Typing goes to PageText through `change`; the
 * other way, PageText is given the editor itself and puts the changes of others into it. Links to
 * other pages become navigation within the wiki.
 */
import { LinkPlugin } from '@platejs/link/react';
import { isUrl } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { useCallback, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { NoteEditor } from '#renderer/editor/note-editor.tsx';
import { safeLinkAddress } from '#renderer/editor/safe-address.ts';
import { InnerLinksContext } from '#renderer/editor/views/inner-links.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { WrittenByOthers } from '#renderer/kit/picture.tsx';
import { OnlyLetters } from '#renderer/kit/text-boundary.tsx';
import { resolvePageLink } from '../page-links.ts';
import { Loading } from '../wiki-view.tsx';
import { useWikiPage } from './open-pages.ts';
import type { PageState, PageText } from './page-text.ts';

/** One page, to read and to write. */
export function WikiPage({ path, pages }: { path: string; pages: readonly string[] }) {
  const { t } = useTranslation(['wiki', 'common']);
  const { text, state } = useWikiPage(useAccountId(), path);
  // Asks the PageText and not the state, so typed text counts too. A later read that fails doesn't
  // set `hasReadFailed` once there is a text, and the page stays open.
  if (!text.value) {
    // A page that the tree doesn't list gets no retry button.
    const isThere = pages.includes(path);
    return state.hasReadFailed ? (
      <div role="alert" className="m-auto grid h-full content-center justify-items-center gap-3 p-6 text-sm">
        {t(isThere ? 'readFailed' : 'noSuchFile')}
        {isThere && (
          <Button variant="outline" size="sm" onClick={() => void text.read()}>
            {t('common:retry')}
          </Button>
        )}
      </div>
    ) : (
      <Loading text={t('readingArticle', { title: path.slice(path.lastIndexOf('/') + 1) })} />
    );
  }
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex h-10 shrink-0 items-center gap-3 border-b px-6 text-muted-foreground text-sm">
        <span className="sidebar-title-fade min-w-0 flex-1">{path}</span>
        {state.hasSaveFailed && (
          <span role="status" className="text-destructive">
            {t('saveFailed')}
          </span>
        )}
      </header>
      {state.other !== null && <Conflict text={text} />}
      <div className="min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable_both-edges]" data-note-scroller>
        <PageEditor text={text} state={state} pages={pages} />
      </div>
    </div>
  );
}

/**
 * The page already holds the user's text, so `keepOwn` only forgets the other one, while
 * `takeOther` shows the other one and saves it. Both are arrow fields of PageText and can be
 * passed as handlers without binding.
 */
function Conflict({ text }: { text: PageText }) {
  const { t } = useTranslation('wiki');
  return (
    <div role="alert" className="flex flex-wrap items-center gap-2 border-b bg-muted px-6 py-2 text-sm">
      <span className="min-w-48 flex-1">{t('unsavedConflict')}</span>
      <Button variant="outline" size="sm" onClick={text.keepOwn}>
        {t('keepMine')}
      </Button>
      <Button size="sm" onClick={text.takeOther}>
        {t('reload')}
      </Button>
    </div>
  );
}

interface PageEditorProps {
  text: PageText;
  state: PageState;
  pages: readonly string[];
}

function PageEditor({ text, state, pages }: PageEditorProps) {
  // `version` rises only when a text is shown while no editor is there; changes put into a living
  // editor leave it as it is.
  const { version, isOnlyRead } = state;
  const { navigate } = useNavigation();
  const accountId = useAccountId();
  const { path } = text;
  const links = useMemo(
    () => (address: unknown) => {
      // A link to a page that doesn't exist still gives a path, and following it leads to the
      // message that there is no such file. An address with a scheme, such as "mailto:", gives
      // undefined. Whatever follows "?" or "#" is dropped: "heat.md#top" opens "heat.md".
      const page = resolvePageLink(address, path, pages);
      return page === undefined ? undefined : () => navigate({ section: 'wiki', page });
    },
    [path, pages, navigate],
  );
  // Kept the same while the text and path stay, so that drawing again doesn't by itself give the
  // editor a new callback.
  const onEditorReady = useCallback(
    (editor: PlateEditor | null) => {
      text.setEditor(editor);
      // In a note "heat.md" would be a web site.
      const isPage = (url: string) => resolvePageLink(url, path, []) !== undefined;
      editor?.setOptions(LinkPlugin, {
        isUrl: (url: string) => isPage(url) || isUrl(url),
        transformInput: (url: string) => (isPage(url) ? url : (safeLinkAddress(url) ?? url)),
      });
    },
    [text, path],
  );
  // A new `resetKey` asks for a fresh editor, so it holds only what needs one: path, version and
  // whether the page is only read. Were it to change with each text, the caret would be lost while
  // typing. The value comes from `text.value`, so a fresh editor also begins with what was typed
  // last.
  return (
    <InnerLinksContext value={links}>
      <WrittenByOthers value>
        {isOnlyRead && (
          <div className="mx-auto max-w-3xl px-6 pt-6">
            <OnlyLetters />
          </div>
        )}
        <NoteEditor
          // What can be undone is kept by this name, also for the page of the same name in another account.
          editorId={`wiki-${accountId ?? ''}-${path}`}
          resetKey={`${path}:${version}:${isOnlyRead}`}
          forceReadOnly={isOnlyRead}
          placeholder=""
          value={text.value}
          onChange={(value) => text.change(value)}
          onEditorReady={onEditorReady}
          className="mx-auto max-w-3xl px-6 pt-6 pb-24"
        />
      </WrittenByOthers>
    </InnerLinksContext>
  );
}
