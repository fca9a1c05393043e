create or replace function app.guard_recurring_journal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_modest_lines(jsonb_array_length(app.list(new.lines)));
  -- A schedule that posts does so in its writer's name, also when nobody looks.
  if new.auto_post and auth.uid() is not null then perform app.require_finance(new.company_id, 'accounting.post'); end if;
  if tg_op = 'INSERT' or new.next_run_date <> old.next_run_date and new.generated_count = old.generated_count then
    new.anchor_day := extract(day from new.next_run_date);
  elsif new.is_active and not old.is_active and new.next_run_date = (
    select date from public.ledgra_journal_entries where id = new.last_journal_id
  ) then
    -- One that has ended names the day of its last entry, which is booked.
    new.next_run_date := app.next_run_date(new.next_run_date, new.frequency, new.interval_count, new.anchor_day);
  end if;
  if new.is_active and (new.next_run_date > new.end_date or new.generated_count >= new.end_after_count) then
    raise exception 'This schedule ends before its next entry. Give it a later end.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.await_recurring_journal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-recurring-journal',
    jsonb_build_object('schedule_id', new.id, 'lane', new.company_id), new.next_run_date::timestamp at time zone 'utc');
  return null;
end $$;

create or replace function public.ledgra_run_recurring_journal(p_id uuid, p_generated_count int) returns setof public.ledgra_recurring_journals
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(
    (select company_id from public.ledgra_recurring_journals where id = p_id),
    (select case when auto_post then 'accounting.post' else 'accounting.edit' end from public.ledgra_recurring_journals where id = p_id));
  perform app.run_recurring_journal(p_id, p_generated_count);
  return query select * from public.ledgra_recurring_journals where id = p_id;
end $$;
select app.offer('public.ledgra_run_recurring_journal(uuid,integer)', 'authenticated');

-- The same when its day has come. What the books refuse is written beside the schedule and tried again the
-- next day: a period may open again, an account come back.
create or replace function public.ledgra_run_due_journal(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_recurring_journals;
begin
  select * into v from public.ledgra_recurring_journals
  where id = p_id and is_active and next_run_date <= (now() at time zone 'utc')::date;
  if v.id is null then return; end if;
  begin
    perform app.run_recurring_journal(p_id, v.generated_count);
    set constraints all immediate;
  exception when check_violation or foreign_key_violation or invalid_text_representation or sqlstate 'PT409' then
    update public.ledgra_recurring_journals set last_error = sqlerrm where id = p_id;
    perform public.schedule_work('fiscora-recurring-journal',
      jsonb_build_object('schedule_id', p_id, 'lane', v.company_id), now() + interval '1 day', p_id || ' ' || current_date + 1);
  end;
end $$;
select app.offer('public.ledgra_run_due_journal(uuid)', 'service_role');

create or replace function app.run_recurring_journal(p_id uuid, p_generated_count int) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_recurring_journals;
  v_debits numeric;
  v_credits numeric;
  v_entry uuid;
  v_next date;
  v_is_over boolean;
begin
  perform app.lock_books(company_id) from public.ledgra_recurring_journals where id = p_id;
  select * into v from public.ledgra_recurring_journals where id = p_id for update;
  if v.id is null then raise exception 'Schedule not found' using errcode = 'PT404'; end if;
  if v.generated_count <> p_generated_count then return; end if;
  if jsonb_array_length(v.lines) < 2 then raise exception 'Schedule has no lines' using errcode = '23514'; end if;

  select sum(coalesce(nullif(line ->> 'debit', '')::numeric, 0)), sum(coalesce(nullif(line ->> 'credit', '')::numeric, 0))
  into v_debits, v_credits from jsonb_array_elements(v.lines) line;
  if abs(v_debits - v_credits) > 0.001 then
    raise exception 'Template is unbalanced: debits ($%) must equal credits ($%)', to_char(v_debits, 'FM999999999999990.00'),
      to_char(v_credits, 'FM999999999999990.00') using errcode = '23514';
  end if;

  v_entry := app.post_entry(v.company_id, jsonb_build_object(
    'date', v.next_run_date, 'description', coalesce(nullif(trim(v.description), ''), v.name),
    'source_type', 'recurring', 'source_id', v.id, 'source_step', v.generated_count + 1,
    'created_by', coalesce(auth.uid(), v.created_by)
  ), (
    select jsonb_agg((
      select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(line)
      where value not in ('null', '""') and key = any ('{account_id,debit,credit,description,contact_id,project_id,class_id,cost_center_id,location_id}')
    ) order by n) from jsonb_array_elements(v.lines) with ordinality l (line, n)
  -- Small ones need no hand, where the accounting policy says so.
  ), v.auto_post or v_debits <= (
    select app.setting('fiscora', settings, 'accounting_policy', 'auto_post_threshold')::numeric from public.ledgra_companies where id = v.company_id));

  v_next := app.next_run_date(v.next_run_date, v.frequency, v.interval_count, v.anchor_day);
  v_is_over := coalesce(v_next > v.end_date, false) or coalesce(v.generated_count + 1 >= v.end_after_count, false);
  update public.ledgra_recurring_journals set
    generated_count = generated_count + 1, last_run_at = now(), last_journal_id = v_entry, last_error = null,
    is_active = is_active and not v_is_over, next_run_date = case when v_is_over then next_run_date else v_next end
  where id = p_id;
end $$;
