/*
 * Shows a hint when the chosen model can't use MCP tools although a server is enabled, until the
 * user closes it. The checks that need no request come first and switch the query on, so the
 * servers are asked for only when the answer matters.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { AUTO_MODEL_ID, supportsMcpTools } from '#shared/models/model-catalog.ts';

/** Whoever has closed it once never sees it again. */
const DISMISSED_KEY = 'orvo:mcpModelHintDismissed';

/** Says that the chosen model can't use the connected tools. */
export function McpUnsupportedModelHint({
  modelId,
  onSwitchModel,
}: {
  modelId: string;
  onSwitchModel: (modelId: string) => void;
}) {
  const { t } = useTranslation(['chat', 'common']);
  // Passed as a function, so storage is read on mount and not on each render.
  const [isDismissed, setDismissed] = useState(() => localStorage.getItem(DISMISSED_KEY) === 'true');
  const isAsked = !isDismissed && !supportsMcpTools(modelId);
  // Until the list has arrived, or if it fails without earlier data, hasServer is undefined and no
  // hint shows. With a staleTime of 0 a cached answer doesn't spare a new request on the next
  // mount.
  const { data: hasServer } = useQuery({
    queryKey: ['enabled MCP servers'],
    queryFn: async () => (await api.mcp.listServers()).some(({ enabled }) => enabled),
    enabled: isAsked,
    staleTime: 0,
  });
  if (!isAsked || !hasServer) return null;
  return (
    <p className="flex flex-wrap items-center gap-x-2 px-1 text-muted-foreground text-xs">
      {t('mcpUnsupportedModelHint')}
      {bootstrap.services.has('cloud') && (
        <button
          type="button"
          className="rounded-sm font-medium text-primary outline-none hover:underline focus-visible:ring-2 focus-visible:ring-ring"
          onClick={() => onSwitchModel(AUTO_MODEL_ID)}
        >
          {t('mcpSwitchToOrvoModel')}
        </button>
      )}
      <button
        type="button"
        aria-label={t('common:dismiss')}
        className="ml-auto rounded-sm px-1 outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
        onClick={() => {
          // Storage keeps the choice for later mounts; the state hides the hint that is on screen
          // now.
          localStorage.setItem(DISMISSED_KEY, 'true');
          setDismissed(true);
        }}
      >
        ✕
      </button>
    </p>
  );
}
