-- What looks after many things at once isn't given up after a bad day.
alter table public.due_work add column is_lasting boolean not null default false;
update public.due_work set is_lasting = true where status in ('waiting', 'running') and kind = any ('{assistra-mailbox,assistra-pass,dealwright-closed,examora-end,
  examora-figures,examora-letters,heraldo-automation,inquira-alert,juriva-conflicts,juriva-remind,meeting-reminders,patternly-payments,patternly-payout,
  patternly-sale,postara-letters,postara-look,postara-remove,postara-sequence,postara-wake,send-letters}');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.wake_work(p_kind text, p_at timestamptz default now(), p_payload jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_at is null or exists (
    select from public.due_work where kind = p_kind and payload = p_payload and status = 'waiting' and due_at <= p_at) then return; end if;
  update public.due_work set due_at = p_at, is_lasting = true where kind = p_kind and payload = p_payload and status = 'waiting';
  if not found then insert into public.due_work (kind, payload, due_at, is_lasting) values (p_kind, p_payload, p_at, true); end if;
  notify due_work;
end $$;

create or replace function public.finish_work(p_id uuid, p_error text default null, p_waits boolean default false) returns text
language sql security definer set search_path = '' as $$
  update public.due_work set
    status = case when p_error is null then 'done' when p_waits and created_at > now() - interval '7 days' then 'waiting'
      when attempts >= 8 and not (is_lasting and created_at > now() - interval '60 days') then 'failed' else 'waiting' end,
    attempts = attempts - (p_error is not null and p_waits)::int,
    due_at = case when p_error is null then due_at when p_waits then now() + interval '30 minutes'
      else now() + interval '1 minute' * power(3, least(attempts, 7) - 1) end,
    last_error = p_error
  where id = p_id and status = 'running'
  returning status
$$;

select app.offer('public.finish_work(uuid,text,boolean)', 'service_role');

create or replace function public.claim_work(p_lanes text[] default '{}', p_kinds text[] default '{}')
returns setof public.due_work language plpgsql security definer set search_path = '' as $$
declare v public.due_work;
begin
  update public.due_work set status = case when is_lasting then 'waiting' else 'failed' end, last_error = 'It was stopped each time before it could finish.',
    due_at = case when is_lasting then now() + interval '12 hours' else due_at end
  where status = 'running' and due_at <= now() and attempts >= 8;

  loop
    update public.due_work
    set status = 'running', attempts = attempts + 1, due_at = now() + interval '10 minutes'
    where id = (
      select id from public.due_work
      where status in ('waiting', 'running') and due_at <= now()
        and kind <> all (p_kinds) and (lane is null or lane <> all (p_lanes))
      order by due_at limit 1 for update skip locked
    )
    returning * into v;
    exit when not found;
    begin
      perform app.plan_next_time(v);
      return next v;
      return;
    exception when others then
      perform public.finish_work(v.id, 'Its next time could not be planned: ' || sqlerrm);
    end;
  end loop;

  delete from public.due_work where status = 'done' and updated_at < now() - interval '30 days';
end $$;

select app.offer('public.claim_work(text[],text[])', 'service_role');

create or replace function app.heraldo_wake(p_automation_id uuid, p_at timestamptz) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('heraldo-automation', p_at, jsonb_build_object('automation_id', p_automation_id, 'lane', p_automation_id))
$$;
set check_function_bodies = on;
-- End of the functions.
