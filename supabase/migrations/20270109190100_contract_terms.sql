-- Contracts go on and end by the day, and people hear of it in time.

-- The end of the term that runs, while the next one is agreed already.
alter table public.pactora_contracts add column former_end date;

-- Of what people were reminded: once of each date.
create table app.pactora_reminders (
  contract_id uuid not null references public.pactora_contracts (id) on delete cascade,
  subject_id uuid not null,
  event text not null,
  day date not null,
  primary key (subject_id, event, day)
);
create index on app.pactora_reminders (contract_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.pactora_tell_of_contracts() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if tg_op = 'INSERT' then
    for v in select array_agg(n::public.pactora_contracts) as told, owner_id from new_rows n group by workspace_id, owner_id loop
      perform app.happened(v.told, 'created', array[v.owner_id]);
    end loop;
  elsif tg_op = 'DELETE' then
    for v in
      select array_agg(o::public.pactora_contracts) as told, owner_id from old_rows o
      where exists (select from public.workspaces where id = o.workspace_id) group by workspace_id, owner_id
    loop
      perform app.happened(v.told, 'deleted', array[v.owner_id], '{"place": "audit"}');
    end loop;
    -- Whoever reads what remains of the log may never have seen what somebody earned.
    update public.history h set details = '{}', record_title = 'Employment contract ' || coalesce(o.contract_number, '')
    from old_rows o where o.is_personal and h.record_id = o.id and h.record_table = 'pactora_contracts';
  else
    for v in
      select array_agg(n::public.pactora_contracts order by n.id) as told, n.owner_id, e.event, e.details
      from new_rows n join old_rows o using (id) cross join lateral (
        select case
            when n.status = 'pending_signature' and o.status <> n.status then 'sent'
            when n.execution_date is not null and o.execution_date is null and n.status <> o.status then 'signed'
            when o.status = 'pending_signature' and n.status <> o.status then 'not_signed'
            when n.expiration_date > o.expiration_date and n.former_end is not null then 'renewed'
            when n.status <> o.status then 'status_changed'
            when n.archived_at is not null and o.archived_at is null then 'archived'
            when n.archived_at is null and o.archived_at is not null then 'restored'
            else 'changed' end as event,
          case when n.status <> o.status then jsonb_build_object('from', o.status, 'to', n.status) else '{}' end
            || case when n.expiration_date > o.expiration_date and n.former_end is not null then jsonb_build_object(
              'notice', format('“%s” goes on until %s', n.title, app.written_day(n.expiration_date))) else '{}' end
            || jsonb_strip_nulls(jsonb_build_object('by', case when n.status = 'pending_signature' and auth.uid() is null then (
              select app.person_label(created_by) from public.inkseal_documents where id = n.agreement_id) end))
            || app.changes(o::public.pactora_contracts, n::public.pactora_contracts, 'title', 'description', 'contract_type', 'priority', 'department',
            'value', 'currency', 'effective_date', 'expiration_date', 'renewal_notice_date', 'notice_period_days', 'auto_renew', 'renewal_terms',
            'jurisdiction', 'governing_law', 'contract_number', 'owner_id', 'tags') as details) e
      where e.details -> 'changes' <> '{}' or e.event <> 'changed'
      group by n.workspace_id, n.owner_id, e.event, e.details
    loop
      -- Without changes to list, app.happened takes nothing to have happened.
      perform app.happened(v.told, v.event,
        -- Signing is told by the server, and whoever sent it knows. Approvals tell of themselves.
        case when v.event = 'sent' or v.event = 'status_changed' and (array[v.details ->> 'from', v.details ->> 'to'] && '{pending_approval,approved}'
          -- A term begins on the day that everybody knows.
          or v.details ->> 'to' = 'active' and v.details ->> 'from' in ('signed', 'renewed')) then '{}' else array[v.owner_id] end, case v.details -> 'changes' when '{}' then v.details - 'changes' else v.details end);
    end loop;
  end if;
  return null;
end $$;

create or replace function app.pactora_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_due constant timestamptz := (v_today + 1 + time '06:00') at time zone app.workspace_zone(p_workspace_id);
begin
  perform public.schedule_work('pactora-morning', jsonb_build_object('workspace_id', id, 'since', v_today), v_due, id || ' ' || (v_today + 1))
  from public.workspaces where id = p_workspace_id;
end $$;

create or replace function app.pactora_plan_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_plan_day(workspace_id) from (select distinct workspace_id from new_rows) w;
  return null;
end $$;

create or replace function app.pactora_renew_by_itself(p_workspace_id uuid, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_months int;
  v_end date;
begin
  for v in
    select * from public.pactora_contracts
    where workspace_id = p_workspace_id and auto_renew and archived_at is null and status = any ('{active,renewed}')
      and coalesce(renewal_notice_date, expiration_date) < p_today and expiration_date is not null order by id for no key update
  loop
    v_months := app.term_months(v.renewal_terms);
    if v_months is not null then
      v_end := v.expiration_date;
      loop
        v_end := app.next_end(v_end, v_months);
        exit when v_end >= p_today;
      end loop;
      perform app.pactora_renew(v, v_end);
    elsif app.pactora_is_new(v.id, v.id, 'renewal_open', v.expiration_date) then
      perform app.notify(v, 'renewal_open', array[app.pactora_keeper(v)], jsonb_build_object('severity', 'warning',
        'notice', format('“%s” renews itself. Until when?', v.title), 'place', 'renewals',
        'message', format('Its terms don’t say how long it goes on after %s.', app.written_day(v.expiration_date))));
    end if;
  end loop;
end $$;

create or replace function app.pactora_keeper(p_contract public.pactora_contracts, p_first uuid default null) returns uuid
language sql stable security definer set search_path = '' as $$
  select user_id from public.workspace_members cross join (select array[p_first, p_contract.owner_id, p_contract.created_by] as people) p
  where workspace_id = p_contract.workspace_id and (user_id = any (people) and app.role_rank(role) >= app.role_rank('editor') or role = 'owner')
  order by array_position(people, user_id), created_at limit 1
$$;

create or replace function app.pactora_is_new(p_contract_id uuid, p_subject_id uuid, p_event text, p_day date) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.pactora_reminders (contract_id, subject_id, event, day) values (p_contract_id, p_subject_id, p_event, p_day) on conflict do nothing;
  return found;
end $$;

create or replace function app.pactora_start_waiting_rules(p_workspace_id uuid, p_since date, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if not exists (select from public.rules where workspace_id = p_workspace_id and app = 'pactora' and event = 'approval_pending_too_long' and is_active) then
    return;
  end if;
  for v in
    select to_jsonb(c) as contract, waited.days from public.pactora_contracts c
    join lateral (
      select (min(greatest(a.created_at, (select max(decided_at) from public.pactora_approvals where request_id = a.request_id)))
        at time zone app.workspace_zone(p_workspace_id))::date as asked_on
      from public.pactora_approvals a where a.contract_id = c.id and a.status = 'pending') a on asked_on is not null
    cross join lateral (
      select count(*) filter (where extract(isodow from d) < 6 and d > asked_on) over (order by d) as days, d::date as day
      from generate_series(asked_on, p_today, interval '1 day') d) waited
    where c.workspace_id = p_workspace_id and c.status = 'pending_approval' and waited.day > p_since and extract(isodow from waited.day) < 6
  loop
    perform app.start_rules('pactora', p_workspace_id, v.contract, 'approval_pending_too_long', jsonb_build_object('days_pending', v.days));
  end loop;
end $$;

create or replace function public.resolve_redline(p_id uuid, p_status text, p_content jsonb default null, p_text_revision int default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_redlines;
  v_contract public.pactora_contracts;
begin
  select * into v from public.pactora_redlines where id = p_id;
  if not v.contract_id = any (app.open_contracts(array[v.contract_id], true)) or v.id is null then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  elsif p_status is null or p_status <> all ('{accepted,rejected}') then
    raise exception 'Accept or reject it.' using errcode = 'PT422';
  end if;
  -- The text before the contract, as whoever writes in it takes them.
  if p_status = 'accepted' and p_content is not null then
    update public.scrivana_documents set content = p_content
    where record_table = 'pactora_contracts' and record_id = v.contract_id and content_revision = p_text_revision;
    if not found then
      raise exception 'Somebody wrote in the text just now. Try again.' using errcode = 'PT409', detail = 'text_changed';
    end if;
  elsif p_status = 'accepted' and v.change_type <> 'comment' and coalesce(v.original_text, v.proposed_text, '') <> '' and exists (
    select from public.scrivana_documents where record_table = 'pactora_contracts' and record_id = v.contract_id)
  then
    raise exception 'An accepted change is written into the contract''s text.' using errcode = 'PT422', detail = 'text';
  end if;
  select * into v_contract from public.pactora_contracts where id = v.contract_id for no key update;
  update public.pactora_redlines set status = p_status, resolved_at = now(), resolved_by = auth.uid() where id = p_id and status = 'pending';
  if not found then raise exception 'This change was settled already.' using errcode = 'PT409', detail = 'settled'; end if;
  perform app.happened(v_contract, 'redline_' || p_status, array[v_contract.owner_id], jsonb_strip_nulls(jsonb_build_object(
    'from', v.original_text, 'to', v.proposed_text, 'message', case when coalesce(v.original_text, v.proposed_text) is null then v.comment end,
    'notice', format('A change of “%s” was %s', v_contract.title, p_status), 'place', format('contracts/%s/negotiation', v_contract.id))));
end $$;

select app.offer('public.resolve_redline(uuid,text,jsonb,integer)', 'authenticated');

create or replace function app.pactora_complete_obligation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  if tg_op = 'INSERT' then new.created_by := coalesce(auth.uid(), new.created_by); end if;
  new.completed_at := case when new.status = 'completed' then
    case when tg_op = 'UPDATE' and old.status = 'completed' then old.completed_at else now() end end;
  return new;
end $$;

create or replace function app.pactora_tell_of_obligation() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_new constant public.pactora_obligations := case when tg_op <> 'DELETE' then new end;
  v_old constant public.pactora_obligations := case when tg_op <> 'INSERT' then old end;
begin
  select * into v from public.pactora_contracts where id = coalesce(new.contract_id, old.contract_id);
  if v.id is null then return null; end if;
  if tg_op = 'DELETE' then
    perform app.happened(v, 'obligation_removed', '{}', jsonb_build_object('message', old.title));
  elsif tg_op = 'INSERT' or new.status <> old.status then
    perform app.happened(v, 'obligation_' || case when tg_op = 'INSERT' then 'added' else new.status end, '{}', jsonb_build_object('message', new.title));
  end if;
  if v_new.owner_id is distinct from v_old.owner_id and v_new.owner_id is not null then
    perform app.notify(v, 'obligation_given', array[v_new.owner_id], jsonb_build_object(
      'notice', format('“%s” is yours to see to', v_new.title), 'message', v.title, 'place', format('contracts/%s/obligations', v.id)));
  end if;
  return null;
end $$;

create or replace function public.contract_obligation_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('total', count(*),
    'upcoming', count(*) filter (where status = 'upcoming' and not coalesce(is_late, false)),
    'in_progress', count(*) filter (where status = 'in_progress'),
    'overdue', count(*) filter (where status = 'overdue' or status = 'upcoming' and is_late),
    'completed', count(*) filter (where status = 'completed'), 'waived', count(*) filter (where status = 'waived'),
    'ai_extracted', count(*) filter (where ai_extracted))
  from (select *, due_date < (select app.workspace_day(p_workspace_id)) as is_late
    from public.pactora_obligations where workspace_id = p_workspace_id) o
$$;

select app.offer('public.contract_obligation_figures(uuid)', 'authenticated');

create or replace function app.renewal_urgency(p_end date, p_auto_renew boolean, p_notice date, p_today date) returns text
language sql immutable set search_path = '' as $$
  select case
    when p_end is null then 'no_date'
    when p_auto_renew then 'auto_renew'
    when p_end < p_today then 'expired'
    when p_notice < p_today then 'notice_overdue'
    when p_end - p_today <= 14 then 'critical'
    when p_end - p_today <= 30 then 'urgent'
    when p_end - p_today <= 90 then 'upcoming'
    else 'planned' end
$$;

create or replace function public.contract_renewals(p_workspace_id uuid, p_urgency text default null, p_from int default 0)
returns setof public.pactora_contracts language sql stable set search_path = '' as $$
  select c.* from public.pactora_contracts c cross join (select app.workspace_day(p_workspace_id) as today) t
  where workspace_id = p_workspace_id and archived_at is null and status <> all ('{cancelled,terminated}')
    and (p_urgency is null or app.renewal_urgency(expiration_date, auto_renew, renewal_notice_date, today) = p_urgency)
  order by expiration_date nulls last, id limit 200 offset p_from
$$;

select app.offer('public.contract_renewals(uuid,text,integer)', 'authenticated');

create or replace function public.contract_renewal_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with base as (select app.workspace_day(p_workspace_id) as today, app.dealwright_currency(p_workspace_id) as base_currency),
  groups as (
    select app.renewal_urgency(expiration_date, auto_renew, renewal_notice_date, today) as urgency, currency, count(*) as n, sum(value) as value
    from public.pactora_contracts, base
    where workspace_id = p_workspace_id and archived_at is null and status <> all ('{cancelled,terminated}') group by 1, 2
  ), rates as (
    select currency, app.dealwright_rate(p_workspace_id, currency, base_currency, today) as rate from (select distinct currency from groups) c, base
  )
  select jsonb_build_object('currency', (select base_currency from base),
    'counts', coalesce((select jsonb_object_agg(urgency, n) from (select urgency, sum(n) as n from groups group by 1) g), '{}'),
    'total_value', coalesce(sum(value * rate), 0),
    'at_risk_value', coalesce(sum(value * rate) filter (where urgency in ('expired', 'notice_overdue', 'critical')), 0),
    'without_rate', coalesce(jsonb_agg(distinct currency) filter (where rate is null and value > 0), '[]'))
  from groups join rates using (currency)
$$;

select app.offer('public.contract_renewal_figures(uuid)', 'authenticated');

create or replace function app.pactora_renew(p_contract public.pactora_contracts, p_end date) returns void
language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set expiration_date = p_end,
    renewal_notice_date = coalesce(p_end - (c.expiration_date - c.renewal_notice_date), p_end - c.notice_period_days),
    former_end = coalesce(c.former_end, c.expiration_date),
    status = case when coalesce(c.former_end, c.expiration_date) >= app.workspace_day(c.workspace_id) then 'renewed' else 'active' end
  where id = p_contract.id
$$;

create or replace function public.renew_contract(p_contract_id uuid, p_end date) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.pactora_contracts;
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  end if;
  select * into v from public.pactora_contracts where id = p_contract_id for no key update;
  if v.status <> all ('{signed,active,renewed,expired}') then
    raise exception 'Only a contract that was signed can be renewed.' using errcode = 'PT409', detail = 'status';
  elsif p_end is null or p_end <= v.expiration_date or p_end < app.workspace_day(v.workspace_id) then
    raise exception 'Choose a day after the present end, and not in the past.' using errcode = 'PT422', detail = 'end';
  end if;
  perform app.pactora_renew(v, p_end);
end $$;

select app.offer('public.renew_contract(uuid,date)', 'authenticated');

create or replace function app.term_months(p_terms text) returns int language sql immutable set search_path = '' as $$
  select case when count(distinct months) = 1 then min(months) end from (
    select case when m[1] ~ '^\d' then m[1]::int else array_position('{one,two,three,four,five,six,seven,eight,nine,ten,eleven,twelve}', m[1]) end
      * case m[2] when 'year' then 12 else 1 end as months
    from regexp_matches(lower(p_terms), '\m(\d{1,3}|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve)[\s-]+(month|year)', 'g') m) found
  where months between 1 and 1200
$$;

create or replace function app.next_end(p_end date, p_months int) returns date language sql immutable set search_path = '' as $$
  select (p_end + 1 + make_interval(months => p_months))::date - 1
$$;

create or replace function app.pactora_guard_status() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_missing text;
begin
  if new.status = any ('{pending_approval,approved,pending_signature,signed}') then
    raise exception 'This follows from approvals and signatures, and can’t be set by hand.' using errcode = 'PT409', detail = 'status';
  elsif tg_op = 'INSERT' then return new;
  elsif new.status = 'renewed' then
    raise exception 'Say until when it goes on: renew it under “Renewals”.' using errcode = 'PT409', detail = 'renewed';
  elsif old.status = 'pending_signature' then
    raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
  elsif new.status = any ('{active,renewed}') and old.status = any ('{draft,negotiation,pending_approval,approved}') then
    v_missing := app.pactora_missing_approval(new);
    if v_missing is not null then raise exception '%', v_missing using errcode = 'PT409', detail = 'not_approved'; end if;
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger complete before insert or update on public.pactora_obligations for each row execute function app.pactora_complete_obligation();
create trigger tell after insert or delete or update of status, owner_id on public.pactora_obligations
  for each row execute function app.pactora_tell_of_obligation();

select app.repeat_work('pactora-morning', 'app.pactora_plan_day', 'workspace_id');
create trigger plan_days after insert on public.pactora_contracts referencing new table as new_rows
  for each statement execute function app.pactora_plan_days();
select app.pactora_plan_day(workspace_id) from (select distinct workspace_id from public.pactora_contracts) w;
