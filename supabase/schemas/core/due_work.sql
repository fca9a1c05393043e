-- Schedules work and says whether it is new. What already waits, ran or failed for the same
-- occasion stays as it is.
create or replace function public.schedule_work(
  p_kind text, p_payload jsonb default '{}', p_due_at timestamptz default now(), p_occasion text default null
) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  insert into public.due_work (kind, payload, due_at, occasion) values (p_kind, p_payload, p_due_at, p_occasion)
  on conflict (kind, occasion) do nothing;
  if not found then return false; end if;
  notify due_work;
  return true;
end $$;
select app.offer('public.schedule_work(text,jsonb,timestamp with time zone,text)', 'service_role');

-- Has work done at a time, or earlier if that is planned already: for what looks after many things at once. It isn't
-- given up after a bad day, or everything that it looks after would stand still.
create or replace function app.wake_work(p_kind text, p_at timestamptz default now(), p_payload jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_at is null or exists (
    select from public.due_work where kind = p_kind and payload = p_payload and status = 'waiting' and due_at <= p_at) then return; end if;
  update public.due_work set due_at = p_at, is_lasting = true where kind = p_kind and payload = p_payload and status = 'waiting';
  if not found then insert into public.due_work (kind, payload, due_at, is_lasting) values (p_kind, p_payload, p_at, true); end if;
  notify due_work;
end $$;

-- Ends an attempt. One that failed is made again after a minute, then after ever longer pauses; the eighth failure within about
-- 18 hours is the last, and the row stays for people to see. What is to last goes on twice a day, for two months: what it
-- looks after may be gone. Whoever was only told to wait used up no attempt, and is heard again every half hour, for a week.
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

-- Says that work of a kind repeats: a function of its app plans the next time, for whatever the payload names as its
-- subject, and plans nothing where that is gone.
create or replace function app.repeat_work(p_kind text, p_planner text, p_subject text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform format('%s(%s)', p_planner, case when p_subject is not null then 'uuid' end)::regprocedure;
  insert into app.repeating_work (kind, planner, subject) values (p_kind, p_planner, p_subject);
end $$;

create or replace function app.plan_next_time(p_work public.due_work) returns void language plpgsql set search_path = '' as $$
declare v constant app.repeating_work := (select r from app.repeating_work r where kind = p_work.kind);
begin
  if v.kind is null then return; end if;
  execute format('select %s(%s)', v.planner, case when v.subject is not null then '$1' end) using (p_work.payload ->> v.subject)::uuid;
end $$;

-- Says what ends when work of a kind is given up, or its record would stand there as being worked on for ever: a function of
-- its app, which gets the id that the payload names as its subject, and the reason.
create or replace function app.when_given_up(p_kind text, p_ender text, p_subject text) returns void
language plpgsql set search_path = '' as $$
begin
  perform format('%s(uuid,text)', p_ender)::regprocedure;
  execute format('create trigger %I after update of status on public.due_work for each row
    when (new.status = ''failed'' and old.status <> ''failed'' and new.kind = %L) execute function app.end_given_up(%L, %L)',
    'end_' || p_kind, p_kind, p_ender, p_subject);
end $$;

create or replace function app.end_given_up() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  execute format('select %s($1, $2)', tg_argv[0]) using (new.payload ->> tg_argv[1])::uuid, new.last_error;
  return null;
exception when others then
  -- Everybody else's work goes on.
  raise warning '%', sqlerrm;
  return null;
end $$;

-- Hands out what is due next, but nothing of these lanes, kinds and accounts, which are busy. If it repeats, its next time is planned first, so that this comes whatever becomes of it.
create or replace function public.claim_work(p_lanes text[] default '{}', p_kinds text[] default '{}', p_accounts text[] default '{}')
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
        and kind <> all (p_kinds) and (lane is null or lane <> all (p_lanes)) and coalesce(payload ->> 'account', '') <> all (p_accounts)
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
select app.offer('public.claim_work(text[],text[],text[])', 'service_role');

-- Where a hosted project has a timer, it asks every few seconds. One call goes on for a minute, and two at once could
-- do work of the same lane side by side. The project's own address and key are in its vault.
create or replace function app.call_due_work() returns void language plpgsql set search_path = '' as $$
declare
  v_url text;
  v_key text;
begin
  if not exists (select from public.due_work where status in ('waiting', 'running') and due_at <= now())
    or exists (select from public.due_work where status = 'running' and updated_at > now() - interval '2 minutes')
  then
    return;
  end if;
  execute 'select max(decrypted_secret) filter (where name = ''project_url''), max(decrypted_secret) filter (where name = ''service_key'')
    from vault.decrypted_secrets' into v_url, v_key;
  if v_url is null or v_key is null then
    raise warning 'Scheduled work waits: the vault lacks project_url or service_key.';
    return;
  end if;
  execute 'select net.http_post(url := $1, body := ''{}'', headers := $2, timeout_milliseconds := 60000)'
  using v_url || '/functions/v1/run-due-work', jsonb_build_object('Content-Type', 'application/json', 'Authorization', 'Bearer ' || v_key, 'apikey', v_key);
end $$;
