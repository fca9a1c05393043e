-- Has a sequence go on when the first of its people is due.
create or replace function app.postara_plan_sequence(p_sequence_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('postara-sequence', min(e.next_run_at), jsonb_build_object('sequence_id', p_sequence_id, 'lane', 'sequence ' || p_sequence_id))
  from public.postara_sequence_enrollments e join public.postara_sequences s on s.id = e.sequence_id and s.is_active
  where s.id = p_sequence_id and e.status in ('pending', 'running') and e.next_run_at is not null
$$;

create or replace function app.postara_sequence_changed() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.postara_plan_sequence((to_jsonb(new) ->> tg_argv[0])::uuid);
  return null;
end $$;

-- Those whose time has come at one step, with the sequence's steps.
create or replace function public.postara_take_enrolled(p_sequence_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with due as (
    select e.* from public.postara_sequence_enrollments e join public.postara_sequences s on s.id = e.sequence_id and s.is_active
    where e.sequence_id = p_sequence_id and e.status in ('pending', 'running') and e.next_run_at <= now() order by e.next_run_at, e.id limit 200
  ), first as (select step_id from due limit 1)
  select jsonb_build_object(
    'window', (select send_window from public.postara_sequences where id = p_sequence_id),
    'steps', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'delay_days', delay_days, 'subject', subject, 'body', body, 'errorHandling', 'continue') order by step_order), '[]')
      from public.postara_sequence_steps where sequence_id = p_sequence_id),
    'standing', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'step', due.step_id, 'tries', tries, 'woken', woken, 'email', contact_email,
        'name', contact_name, 'variables', variables)), '[]') from due, first where due.step_id is not distinct from first.step_id))
$$;
select app.offer('public.postara_take_enrolled(uuid)', 'service_role');

-- Writes down where people stand now, with the letters that go to them: each once for a step, whoever does it again.
create or replace function public.postara_settle_enrolled(p_sequence_id uuid, p_step_id uuid, p_moves jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  e public.postara_sequence_enrollments;
  v_account constant public.postara_accounts := (
    select a from public.postara_accounts a join public.postara_sequences s on s.account_id = a.id where s.id = p_sequence_id);
begin
  for v in select * from jsonb_array_elements(p_moves) loop
    update public.postara_sequence_enrollments set
      step_id = (v ->> 'next')::uuid, tries = coalesce((v ->> 'tries')::int, 0), woken = v ->> 'woken',
      next_run_at = case when v ->> 'end' is null then coalesce((v ->> 'due_at')::timestamptz, now()) end,
      status = case v ->> 'end' when 'completed' then 'completed' when 'failed' then 'stopped' else 'running' end,
      stopped_reason = v ->> 'error', current_step = current_step + (v -> 'letter' is not null)::int
    where id = (v ->> 'id')::uuid and status in ('pending', 'running') and step_id is not distinct from (v ->> 'stood')::uuid returning * into e;
    continue when e.id is null or v -> 'letter' is null;
    insert into public.postara_scheduled_sends (account_id, created_by, idempotency_key, payload)
    values (v_account.id, v_account.user_id, format('sequence %s %s', e.id, p_step_id), (v -> 'letter') || jsonb_build_object('enrollment_id', e.id,
      'reply_to_message_id', (select m.id from public.postara_messages m where m.thread_id = e.thread_id order by seq desc limit 1)))
    on conflict do nothing;
    if found then update public.postara_sequence_steps set sent = sent + 1 where id = p_step_id; end if;
  end loop;
  perform app.postara_plan_letters(v_account.id), app.postara_plan_sequence(p_sequence_id);
end $$;
select app.offer('public.postara_settle_enrolled(uuid,uuid,jsonb)', 'service_role');

-- Whoever waits for a letter that is taken out of a sequence goes on with the next one.
create or replace function app.postara_step_removed() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_next_id constant uuid := (
  select id from public.postara_sequence_steps where sequence_id = old.sequence_id and step_order > old.step_order order by step_order, id limit 1);
begin
  update public.postara_sequence_enrollments set step_id = v_next_id, woken = null, tries = 0,
    next_run_at = case when v_next_id is not null then now() end, status = case when v_next_id is null then 'completed' else status end
  where sequence_id = old.sequence_id and step_id = old.id and status in ('pending', 'running');
  return null;
end $$;
