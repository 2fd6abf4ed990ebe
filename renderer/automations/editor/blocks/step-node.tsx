/*
 * Turns a step into a block according to its kind: a card with a sentence, a card with conditions,
 * or a heading over an indented list. That list hands each inner step back to StepNode, so blocks
 * nest as the steps do. Each node takes its grip and drag state from useStepDrag, passing the grip
 * to the head and the drag state to the surrounding block, which fades while it is moved.
 */
import type { ReactNode } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import {
  type AutomationStep,
  type FilterStep,
  innerSteps,
  type RepeatStep,
} from '#shared/automations/program.ts';
import { MadeLinks } from '../../runs/made-links.tsx';
import { ValueSelect } from '../chips/value-select.tsx';
import { useFlow } from '../flow.ts';
import { wordsOfStep } from '../sentence/sentence-words.ts';
import { type SentenceStep, sentenceSlots } from '../sentence/slots.ts';
import { StepSentence } from '../sentence/step-sentence.tsx';
import { valueLabel } from '../sentence/value-names.ts';
import { type BandStep, innerListKey } from '../step-lists.ts';
import { FilterConditions } from './filter-conditions.tsx';
import { FlowList } from './flow-list.tsx';
import { StepDetails, stepNeedsFilling } from './step-details.tsx';
import { StepHead } from './step-head.tsx';
import { useStepDrag } from './use-step-drag.tsx';

/** The block of a step. A step that only a later version knows has none. */
export function StepNode({ step }: { step: AutomationStep }) {
  switch (step.kind) {
    case 'tool':
    case 'ai':
      return <LeafNode step={step} />;
    case 'repeat':
    case 'check':
      return <BandNode step={step} />;
    case 'filter':
      return <FilterNode step={step} />;
    default:
      // Nothing is drawn, but FlowList still counts the step, so the gaps around it keep their
      // right indexes.
      return null;
  }
}

function Block({
  step,
  isDragging,
  className,
  children,
}: {
  step: AutomationStep;
  isDragging: boolean;
  className?: string;
  children: ReactNode;
}) {
  const { run } = useFlow();
  return (
    <div
      className={cn(
        'min-w-0 transition-opacity',
        className,
        run?.state(step.id) === 'notRun' && 'opacity-60',
        isDragging && 'opacity-40',
      )}
    >
      {children}
    </div>
  );
}

/**
 * Shared by sentence and filter blocks. Bands go without it, as they enclose blocks that have
 * their own frame.
 */
const CARD = 'rounded-lg border bg-card py-1.5 pr-1.5 pl-2.5';

function LeafNode({ step }: { step: SentenceStep }) {
  const t = useTextLookup('common');
  const { editable, names, hovered, run } = useFlow();
  const { isDragging, grip } = useStepDrag(step);
  // The same words go to the sentence, the check and the details, so an argument that the sentence
  // covers isn't asked for again below it.
  const words = wordsOfStep(step, sentenceSlots(step, names, t), names, t);
  // Comes from the run's result, so there is a link only while a run is shown in which this step
  // gave a URL.
  const made = run?.result(step.id)?.url;
  // The details show all unsaid arguments as long as one of them is unfilled. Once the last is
  // filled in, the rows of the others disappear with it.
  return (
    <Block
      step={step}
      isDragging={isDragging}
      className={cn(CARD, hovered === step.id && 'ring-2 ring-primary')}
    >
      <StepHead step={step} grip={grip}>
        <StepSentence step={step} words={words} />
      </StepHead>
      {editable && stepNeedsFilling(step, words) && (
        <div className="flex flex-col gap-1 pt-1 pr-2 pb-1 pl-9.5">
          <StepDetails step={step} words={words} />
        </div>
      )}
      {made && <MadeLinks urls={[made]} className={cn('pb-1', editable ? 'pl-9.5' : 'pl-6')} />}
    </Block>
  );
}

/** Steps that run for each item, or only once for a thing: they hang under a line. */
function BandNode({ step }: { step: BandStep }) {
  const { isDragging, grip } = useStepDrag(step);
  // The inner list is passed whole, so its offset stays 0. Its key is what tells a drop or an
  // insert in there from one in the list around it.
  return (
    <Block step={step} isDragging={isDragging} className="pl-3">
      <StepHead step={step} grip={grip}>
        {step.kind === 'repeat' && <RepeatedList step={step} />}
      </StepHead>
      <div className="ml-2 border-l-2 py-1 pl-4">
        <FlowList steps={innerSteps(step)} listKey={innerListKey(step)} />
      </div>
    </Block>
  );
}

/** Each of their lines is an item. */
const TEXTS = ['{{item}}', '{{live}}', '{{note.summary}}', '{{note.transcript}}'];

function RepeatedList({ step }: { step: RepeatStep }) {
  const t = useTextLookup('common');
  const { editable, names, resultsBefore, valuesFor, update } = useFlow();
  // May come out empty, in which case the picker below shows a prompt to choose instead.
  const list = valueLabel(names, t)(step.over);
  if (!editable) return <span className="text-sm leading-7">{t('automationBlockEach', { list })}</span>;
  // Results of earlier steps are offered as they are, but the flow's other values only if they are
  // in TEXTS. A note's title or date, for instance, isn't offered for repeating.
  return (
    <span className="flex min-w-0 flex-wrap items-center gap-1.5 text-sm leading-7">
      <ValueSelect
        value={step.over}
        label={list || t('automationFlowPick')}
        choices={[
          ...resultsBefore(step.id),
          ...valuesFor(step.id).filter(({ value }) => TEXTS.includes(value)),
        ]}
        ariaLabel={t('automationFlowEach')}
        onChange={(over) => update({ ...step, over })}
      />
      {t('automationFlowEachItem')}
    </span>
  );
}

function FilterNode({ step }: { step: FilterStep }) {
  const t = useTextLookup('common');
  // Holds step ids. For a filter inside a repeat, the closing words speak of the item rather than
  // use the general wording.
  const { inRepeat } = useFlow();
  const { isDragging, grip } = useStepDrag(step);
  return (
    <Block step={step} isDragging={isDragging} className={CARD}>
      <StepHead step={step} grip={grip}>
        <div className="flex min-w-0 flex-wrap items-center gap-x-1.5 gap-y-1 break-keep text-sm leading-7">
          <FilterConditions step={step} />
          <span>{t('automationFlowFilterGo')}</span>
          <span className="text-muted-foreground">
            · {t(inRepeat.has(step.id) ? 'automationFlowFilterElseItem' : 'automationFlowFilterElse')}
          </span>
        </div>
      </StepHead>
    </Block>
  );
}
