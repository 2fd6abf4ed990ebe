/*
 * Loads and draws the migration dialog only once the hook reports a waiting model; until then, and
 * while the code loads, it draws nothing.
 */
import { lazy, Suspense } from 'react';
import { useModelMigration } from './use-model-migration.ts';

/**
 * `lazy` needs a default export, so the named one is wrapped.
 */
const ModelMigrationDialog = lazy(async () => ({
  default: (await import('./model-migration-dialog.tsx')).ModelMigrationDialog,
}));

/** Asks once, at the start, about models that have a new form. */
export function ModelMigration() {
  const { pendingMigrations, isMigrationOpen, setIsMigrationOpen } = useModelMigration();
  if (pendingMigrations.length === 0) return null;
  return (
    <Suspense fallback={null}>
      <ModelMigrationDialog
        open={isMigrationOpen}
        onOpenChange={setIsMigrationOpen}
        pendingMigrations={pendingMigrations}
      />
    </Suspense>
  );
}
