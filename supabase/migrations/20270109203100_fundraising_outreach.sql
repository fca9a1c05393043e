-- Letters to investors, the data room, and what somebody wants to hear of.

create table public.capitra_updates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  subject text not null check (length(subject) <= 500),
  body text not null check (length(body) <= 100000),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.capitra_updates (workspace_id, round_id);
create index on public.capitra_updates (created_by) where created_by is not null;

create table public.capitra_letters (
  -- The letter's own id, by which its server tells of it.
  id uuid primary key,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  investor_id uuid not null,
  update_id uuid references public.capitra_updates (id) on delete set null,
  sent_by uuid references auth.users (id) on delete set null,
  to_email text not null,
  subject text not null,
  body text not null default '',
  status text not null default 'waiting',
  error text,
  -- Null where nobody can count them.
  opens int,
  clicks int,
  replies int,
  sent_at timestamptz,
  opened_at timestamptz,
  replied_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.capitra_letters (workspace_id, round_id, created_at);
create index on public.capitra_letters (investor_id);
create index on public.capitra_letters (update_id) where update_id is not null;
create index on public.capitra_letters (sent_by) where sent_by is not null;

-- What somebody wants to hear of, and how often.
create table public.capitra_preferences (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  digest text not null default 'daily' check (digest in ('realtime', 'daily', 'weekly', 'off')),
  events jsonb not null default '{}' check (jsonb_typeof(events) = 'object' and octet_length(events::text) <= 10000),
  primary key (workspace_id, user_id)
);
create index on public.capitra_preferences (user_id);

create table public.capitra_documents (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  category text not null default 'other' check (category in ('financials', 'legal', 'product', 'team', 'market', 'other')),
  version int not null default 1,
  access_level text not null default 'all' check (access_level in ('all', 'specific')),
  allowed_investor_ids uuid[] not null default '{}',
  access text not null default 'full' check (access in ('full', 'watermarked', 'request')),
  file_key text not null check (file_key ~ '^[0-9a-f-]{36}/[0-9a-f-]{36}(\.[a-z0-9]{1,8})?$'),
  file_name text not null check (length(file_name) <= 300),
  file_type text check (length(file_type) <= 200),
  file_size bigint not null default 0 check (file_size >= 0),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- A mark can be laid over a PDF alone.
  check (access <> 'watermarked' or file_name ~* '\.pdf$')
);
create index on public.capitra_documents (workspace_id, round_id);
create index on public.capitra_documents (created_by) where created_by is not null;

create table public.capitra_room_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  investor_id uuid not null,
  token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  is_active boolean not null default true,
  expires_at timestamptz,
  opened_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.capitra_room_links (workspace_id, round_id);
create index on public.capitra_room_links (investor_id);
create index on public.capitra_room_links (created_by) where created_by is not null;

create table public.capitra_room_visits (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  document_id uuid not null references public.capitra_documents (id) on delete cascade,
  investor_id uuid not null,
  link_id uuid references public.capitra_room_links (id) on delete set null,
  action text not null check (action in ('viewed', 'downloaded')),
  created_at timestamptz not null default now()
);
create index on public.capitra_room_visits (workspace_id, round_id, created_at);
create index on public.capitra_room_visits (document_id, investor_id);
create index on public.capitra_room_visits (link_id) where link_id is not null;

create table public.capitra_room_requests (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  document_id uuid not null references public.capitra_documents (id) on delete cascade,
  investor_id uuid not null,
  status text not null default 'pending' check (status in ('pending', 'granted', 'refused')),
  decided_by uuid references auth.users (id) on delete set null,
  decided_at timestamptz,
  created_at timestamptz not null default now(),
  unique (document_id, investor_id)
);
create index on public.capitra_room_requests (workspace_id, round_id);
create index on public.capitra_room_requests (decided_by) where decided_by is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.capitra_room_documents(p_link public.capitra_room_links) returns setof public.capitra_documents
language sql stable security definer set search_path = '' as $$
  select d.* from public.capitra_documents d
  where d.round_id = p_link.round_id and d.workspace_id = p_link.workspace_id
    and (d.access_level = 'all' or p_link.investor_id = any (d.allowed_investor_ids))
$$;

create or replace function app.capitra_may_open(p_link public.capitra_room_links, p_document public.capitra_documents) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_document.access <> 'request' or exists (
    select from public.capitra_room_requests
    where document_id = p_document.id and investor_id = p_link.investor_id and status = 'granted')
$$;

create or replace function public.capitra_open_room(p_link_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_room_links;
  v_round public.capitra_rounds;
begin
  select * into strict v from public.capitra_room_links where id = p_link_id;
  select * into v_round from public.capitra_rounds where id = v.round_id and deleted_at is null;
  if v_round.id is null or not exists (select from public.capitra_investors where id = v.investor_id and deleted_at is null) then
    raise exception 'This data room is closed.' using errcode = 'PT410';
  end if;
  update public.capitra_room_links set opened_at = coalesce(opened_at, now()) where id = v.id;
  return jsonb_build_object(
    'company', coalesce(nullif(v_round.details ->> 'company', ''), (select name from public.workspaces where id = v.workspace_id)),
    'round', v_round.name,
    'reader', (select name from public.capitra_investors where id = v.investor_id),
    'documents', (
      select coalesce(jsonb_agg(jsonb_build_object('id', d.id, 'name', d.name, 'category', d.category, 'size', d.file_size,
        'updated', d.updated_at, 'access', d.access, 'is_open', app.capitra_may_open(v, d),
        'is_asked', exists (select from public.capitra_room_requests where document_id = d.id and investor_id = v.investor_id and status = 'pending'))
        order by d.category, d.name, d.id), '[]')
      from app.capitra_room_documents(v) d));
end $$;

select app.offer('public.capitra_open_room(uuid)', 'service_role');

create or replace function public.capitra_open_document(p_link_id uuid, p_document_id uuid, p_action text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id;
  if v.id is null or not app.capitra_may_open(v_link, v) then return null; end if;
  select * into strict v_investor from public.capitra_investors where id = v_link.investor_id;
  v_is_first := not exists (select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id);
  -- Whoever loads a page again and again reads it once.
  if not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and action = p_action
      and created_at > now() - interval '10 minutes')
  then
    insert into public.capitra_room_visits (workspace_id, round_id, document_id, investor_id, link_id, action)
    values (v.workspace_id, v.round_id, v.id, v_investor.id, v_link.id, p_action);
  end if;
  if v_is_first then
    perform app.happened(v_investor, 'document_viewed', array[v_link.created_by],
      jsonb_build_object('by', v_investor.name, 'notice', format('%s opened “%s”', v_investor.name, v.name), 'document', v.name));
  end if;
  return jsonb_build_object('path', v.workspace_id || '/capitra/' || v.file_key, 'file_name', v.file_name, 'file_type', v.file_type,
    'access', v.access, 'reader', v_investor.name, 'email', v_investor.email);
end $$;

select app.offer('public.capitra_open_document(uuid,uuid,text)', 'service_role');

create or replace function public.capitra_ask_for_document(p_link_id uuid, p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id and d.access = 'request';
  if v.id is null then return; end if;
  -- A "no" stands until somebody changes it.
  insert into public.capitra_room_requests (workspace_id, round_id, document_id, investor_id)
  values (v.workspace_id, v.round_id, v.id, v_link.investor_id) on conflict (document_id, investor_id) do nothing;
  if found then
    perform app.notify(i, 'document_asked', array[v_link.created_by, v.created_by], jsonb_build_object(
      'notice', format('%s asks for “%s”', i.name, v.name), 'place', 'dataroom/access'))
    from public.capitra_investors i where i.id = v_link.investor_id;
  end if;
end $$;

select app.offer('public.capitra_ask_for_document(uuid,uuid)', 'service_role');

create or replace function app.capitra_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from unnest(p_paths) p where split_part(p, '/', 1) = any (app.my_reduced_workspaces()::text[]))
$$;

create or replace function public.capitra_room_link(p_investor_id uuid, p_author_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare v_token text;
begin
  select token into v_token from public.capitra_room_links
  where investor_id = p_investor_id and is_active and coalesce(expires_at > now() + interval '1 day', true) order by created_at desc limit 1;
  if v_token is null then
    insert into public.capitra_room_links (workspace_id, round_id, investor_id, created_by, expires_at)
    select workspace_id, round_id, id, p_author_id, now() + interval '90 days' from public.capitra_investors where id = p_investor_id
    returning token into v_token;
  end if;
  return v_token;
end $$;

select app.offer('public.capitra_room_link(uuid,uuid)', 'service_role');

create or replace function public.capitra_send_letters(
  p_workspace_id uuid, p_author_id uuid, p_letters jsonb, p_update jsonb default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_id uuid;
  v_update_id uuid;
  v_round_id uuid;
  v_left text[] := '{}';
  v_sent int := 0;
begin
  if not exists (
    select from public.workspace_members where workspace_id = p_workspace_id and user_id = p_author_id
      and app.role_rank(role) >= app.role_rank('editor'))
  then
    raise exception 'Whoever this would be sent for may not write for the workspace any more.' using errcode = 'PT403';
  end if;
  for v in
    select i.*, l -> 'mail' as mail, l ->> 'text' as body, trim(i.email) as address
    from jsonb_array_elements(p_letters) l join public.capitra_investors i on i.id = (l ->> 'investor_id')::uuid
    where i.workspace_id = p_workspace_id and i.deleted_at is null
  loop
    if coalesce(v.address, '') = '' or app.is_suppressed(p_workspace_id, v.address) then
      if p_update is null then
        raise exception '% can’t be written to: there is no address, its mail came back, or its owner asked for no more.', v.name
          using errcode = 'PT422';
      end if;
      v_left := v_left || v.name;
      continue;
    end if;
    if p_update is not null and v_update_id is null then
      insert into public.capitra_updates (workspace_id, round_id, subject, body, created_by)
      values (p_workspace_id, v.round_id, p_update ->> 'subject', p_update ->> 'text', p_author_id) returning id into v_update_id;
    end if;
    v_round_id := v.round_id;
    perform public.count_letter(v.address, p_author_id, p_workspace_id, 'investor ' || v.id);
    v_id := app.send_letter('capitra', p_workspace_id, v.address, v.mail);
    insert into public.capitra_letters
      (id, workspace_id, round_id, investor_id, update_id, sent_by, to_email, subject, body, opens, clicks, replies)
    values (v_id, p_workspace_id, v.round_id, v.id, v_update_id, p_author_id, v.address, v.mail ->> 'subject', v.body,
      case when v.mail -> 'counts_opens' = 'true' then 0 end, case when v.mail -> 'counts_opens' = 'true' then 0 end,
      case when v.mail -> 'counts_replies' = 'true' then 0 end);
    insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, summary, date, details, created_by)
    values (p_workspace_id, v.round_id, v.id, 'email_sent', left(v.mail ->> 'subject', 1000), v.body, app.workspace_day(p_workspace_id),
      jsonb_strip_nulls(jsonb_build_object('letter', v_id, 'update', v_update_id)), p_author_id);
    v_sent := v_sent + 1;
  end loop;
  if v_sent = 0 then
    raise exception 'None of them can be written to: there is no address, their mail came back, or they asked for no more.'
      using errcode = 'PT422';
  end if;
  -- Whoever is written to for the first time has moved on.
  update public.capitra_investors set stage = 'outreach_sent'
  where id in (select investor_id from public.capitra_letters where round_id = v_round_id and created_at = now())
    and stage in ('identified', 'researched');
  return jsonb_build_object('sent', v_sent, 'left_out', v_left, 'update_id', v_update_id);
end $$;

select app.offer('public.capitra_send_letters(uuid,uuid,jsonb,jsonb)', 'service_role');

create or replace function app.capitra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_letter public.capitra_letters;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, e ->> 'error' as error,
      least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at
    from jsonb_array_elements(p_events) e
  loop
    select * into v_letter from public.capitra_letters where id = v.id for update;
    continue when v_letter.id is null;
    v_is_first := case v.event when 'opened' then coalesce(v_letter.opens, 0) = 0 when 'replied' then coalesce(v_letter.replies, 0) = 0 end;
    update public.capitra_letters set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.event when 'opened' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.event when 'clicked' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.event when 'replied' then coalesce(replies, 0) + 1 else replies end,
      opened_at = case v.event when 'opened' then coalesce(opened_at, v.at) else opened_at end,
      replied_at = case v.event when 'replied' then coalesce(replied_at, v.at) else replied_at end
    where id = v.id;
    select * into v_investor from public.capitra_investors where id = v_letter.investor_id and deleted_at is null;
    continue when v_investor.id is null;
    if v.event = 'replied' then
      insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, date, details)
      values (v_letter.workspace_id, v_letter.round_id, v_letter.investor_id, 'email_received', left('Answered: ' || v_letter.subject, 1000),
        (v.at at time zone app.workspace_zone(v_letter.workspace_id))::date, jsonb_build_object('letter', v.id));
    end if;
    if v.event in ('replied', 'bounced', 'left', 'complained') then perform app.capitra_end_runs(v_investor.id); end if;
    if v_is_first then
      perform app.happened(v_investor, case v.event when 'opened' then 'email_opened' else 'email_replied' end,
        case v.event when 'replied' then array[v_letter.sent_by] end,
        jsonb_build_object('by', v_investor.name, 'notice', v_investor.name || ' answered', 'message', v_letter.subject));
    elsif v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
      perform app.notify(v_investor, 'email_failed', array[v_letter.sent_by], jsonb_build_object('severity', 'warning',
        'notice', format('Your letter to %s did not arrive', v_investor.name), 'message', v_letter.subject));
    end if;
  end loop;
end $$;

create or replace function app.capitra_end_runs(p_investor_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.rule_runs r set status = 'ended'
  where record_id = p_investor_id and status = 'active'
    and exists (select from public.rules where id = r.rule_id and app in ('capitra', 'capitra/sequences'))
$$;

create or replace function app.capitra_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_due constant timestamptz := (v_today + 1 + time '06:00') at time zone app.workspace_zone(p_workspace_id);
begin
  perform public.schedule_work('capitra-morning', jsonb_build_object('workspace_id', id, 'since', v_today), v_due,
    id || ' ' || extract(epoch from v_due)::bigint)
  from public.workspaces where id = p_workspace_id;
end $$;

create or replace function app.capitra_begin_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.capitra_plan_day(new.workspace_id);
  return null;
end $$;

create or replace function public.capitra_morning(p_workspace_id uuid, p_since date) returns table (user_id uuid, digest jsonb)
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := app.workspace_day(p_workspace_id);
begin
  delete from public.capitra_activities a using public.capitra_investors i
  where i.workspace_id = p_workspace_id and i.deleted_at < now() - interval '30 days' and a.investor_id = i.id;
  delete from public.capitra_investors i where workspace_id = p_workspace_id and (deleted_at < now() - interval '30 days'
    or exists (select from public.capitra_rounds r where r.id = i.round_id and r.deleted_at < now() - interval '30 days'));
  delete from public.capitra_rounds where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  perform app.start_day_rules('capitra', p_workspace_id, 'days_since_contact', 'last_contact_date', p_since, v_today);
  return query
    select m.user_id, app.capitra_digest(p_workspace_id, m.user_id, v_today, p.digest)
    from public.workspace_members m
    left join public.capitra_preferences p on p.workspace_id = m.workspace_id and p.user_id = m.user_id
    where m.workspace_id = p_workspace_id and app.role_rank(m.role) >= app.role_rank('editor')
      and (coalesce(p.digest, 'daily') = 'daily' or p.digest = 'weekly' and extract(isodow from v_today) = 1);
end $$;

select app.offer('public.capitra_morning(uuid,date)', 'service_role');

create or replace function app.capitra_digest(p_workspace_id uuid, p_user_id uuid, p_today date, p_kind text) returns jsonb
language plpgsql set search_path = '' as $$
declare v jsonb;
begin
  perform app.act_as(p_user_id);
  select jsonb_build_object(
    'due', (
      select coalesce(jsonb_agg(jsonb_build_object('name', name, 'firm', firm, 'day', next_follow_up_date) order by next_follow_up_date, name), '[]')
      from (select i.name, i.firm, i.next_follow_up_date from public.capitra_investors i join public.capitra_rounds r on r.id = i.round_id
        where i.workspace_id = p_workspace_id and r.status = 'active' and r.deleted_at is null and i.deleted_at is null and i.passed_on is null
          and i.next_follow_up_date <= p_today and coalesce(i.owner_id, p_user_id) = p_user_id
        order by i.next_follow_up_date, i.name limit 20) d),
    'meetings', (
      select coalesce(jsonb_agg(jsonb_build_object('title', a.title, 'time', a.details ->> 'time') order by a.details ->> 'time', a.title), '[]')
      from public.capitra_activities a where a.workspace_id = p_workspace_id and a.status = 'scheduled' and a.date = p_today),
    'news', (
      select coalesce(jsonb_agg(n.title order by n.created_at), '[]')
      from (select n.title, n.created_at from public.notices n
        where n.user_id = p_user_id and n.workspace_id = p_workspace_id and n.app = 'capitra' and not n.is_read
          and n.created_at > now() - case p_kind when 'weekly' then interval '7 days' else interval '1 day' end
          and app.capitra_mails(p_workspace_id, p_user_id, n.event)
        order by n.created_at desc limit 20) n)) into v;
  perform app.act_as(null);
  return v;
end $$;

create or replace function app.capitra_mails(p_workspace_id uuid, p_user_id uuid, p_event text) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce((select (events -> p_event ->> 'email')::boolean from public.capitra_preferences
    where workspace_id = p_workspace_id and user_id = p_user_id), true)
$$;

create or replace function app.capitra_mail_notice() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.capitra_preferences where workspace_id = new.workspace_id and user_id = new.user_id and digest = 'realtime')
    and app.capitra_mails(new.workspace_id, new.user_id, new.event)
  then
    perform public.schedule_work('capitra-notice', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  end if;
  return null;
end $$;

create or replace function public.begin_capitra_round(p_workspace_id uuid, p_round jsonb, p_investors uuid[] default '{}') returns uuid
language plpgsql set search_path = '' as $$
declare v_id uuid;
begin
  perform set_config('app.is_quiet', 'on', true);
  insert into public.capitra_rounds (
    workspace_id, name, type, status, target_amount, pre_money_valuation, post_money_valuation, min_check_size, max_check_size,
    start_date, target_close_date, currency, notes, details)
  select p_workspace_id, r.name, coalesce(r.type, ''), 'active', coalesce(r.target_amount, 0), r.pre_money_valuation,
    r.post_money_valuation, r.min_check_size, r.max_check_size, coalesce(r.start_date, app.workspace_day(p_workspace_id)),
    r.target_close_date, coalesce(r.currency, 'USD'), coalesce(r.notes, ''), coalesce(r.details, '{}')
  from jsonb_populate_record(null::public.capitra_rounds, p_round) r
  returning id into v_id;
  insert into public.capitra_investors (
    workspace_id, round_id, name, firm, title, email, phone, type, warmth, thesis_fit_score, check_size_min, check_size_max,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, notes, owner_id, details)
  select workspace_id, v_id, name, firm, title, email, phone, type, warmth, thesis_fit_score, check_size_min, check_size_max,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, notes, owner_id, details
  from public.capitra_investors
  where id = any (p_investors) and workspace_id = p_workspace_id and deleted_at is null;
  return v_id;
end $$;

select app.offer('public.begin_capitra_round(uuid,jsonb,uuid[])', 'authenticated');

create or replace function app.capitra_team(p_workspace_id uuid) returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id), '{}') from public.workspace_members where workspace_id = p_workspace_id and role <> 'guest'
$$;

create or replace function app.capitra_tell_of_new() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.capitra_investors;
begin
  if (select count(*) from added) > 1 then return null; end if;
  select * into v from added;
  if v.id is not null then
    perform app.happened(v, 'investor_added', app.capitra_team(v.workspace_id), jsonb_build_object('notice', v.name || ' was added'));
  end if;
  return null;
end $$;

create or replace function app.capitra_tell_of_change() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.stage <> old.stage then
    perform app.happened(new, 'stage_change', p_details => jsonb_build_object('from', old.stage, 'to', new.stage));
  end if;
  if new.warmth <> old.warmth then
    perform app.happened(new, 'warmth_change', p_details => jsonb_build_object('from', old.warmth, 'to', new.warmth));
  end if;
  if coalesce(new.committed_amount, 0) > coalesce(old.committed_amount, 0) then
    perform app.happened(new, 'commitment_received', app.capitra_team(new.workspace_id),
      jsonb_build_object('from', old.committed_amount, 'to', new.committed_amount, 'notice', new.name || ' committed'));
  end if;
  if coalesce(new.wired_amount, 0) > coalesce(old.wired_amount, 0) then
    perform app.happened(new, 'wire_received', app.capitra_team(new.workspace_id),
      jsonb_build_object('from', old.wired_amount, 'to', new.wired_amount, 'notice', 'Money arrived from ' || new.name));
  end if;
  -- Whoever said no, or was deleted, gets nothing more by itself.
  if new.passed_on is not null and old.passed_on is null or new.deleted_at is not null and old.deleted_at is null then
    perform app.capitra_end_runs(new.id);
  end if;
  return null;
end $$;

create or replace function app.capitra_tell_of_activity() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_activities;
  v_investor public.capitra_investors;
begin
  if (select count(*) from added) > 1 then return null; end if;
  select * into v from added;
  -- Amounts tell of themselves, letters of what becomes of them.
  if v.id is null or v.type in ('commitment', 'wire_received') or v.details ? 'letter' then return null; end if;
  select * into v_investor from public.capitra_investors where id = v.investor_id and workspace_id = v.workspace_id;
  if v_investor.id is null then return null; end if;
  if v.status = 'scheduled' then
    perform app.happened(v_investor, 'meeting_scheduled', app.capitra_team(v.workspace_id),
      jsonb_build_object('notice', 'A meeting is planned', 'message', v.title));
  else
    perform app.notify(v_investor, 'activity_logged', app.capitra_team(v.workspace_id),
      jsonb_build_object('notice', v.title, 'message', coalesce(v_investor.firm, v_investor.name)));
  end if;
  return null;
end $$;

create or replace function app.capitra_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.capitra_investors;
  v_known jsonb;
begin
  select * into v from public.capitra_investors where id = p_record_id;
  if v.deleted_at is not null then return; end if;
  v_known := jsonb_build_object('name', split_part(v.name, ' ', 1), 'firm', v.firm, 'stage', v.stage);
  case p_action
    when 'send_email' then
      perform app.capitra_write_later(v, p_settings ->> 'subject', p_settings ->> 'message');
    when 'share_dataroom' then
      perform app.capitra_write_later(v, p_settings ->> 'subject', p_settings ->> 'message', true);
    when 'create_task' then
      insert into public.capitra_entries (workspace_id, kind, data)
      values (v.workspace_id, 'task', jsonb_build_object('round_id', v.round_id, 'investor_id', v.id, 'status', 'open',
        'title', left(app.filled(p_settings ->> 'title', v_known), 500), 'due_on', app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days')));
    when 'notify_team' then
      perform app.notify(v, 'rule', app.capitra_team(v.workspace_id) || auth.uid(),
        jsonb_build_object('notice', left(app.filled(p_settings ->> 'message', v_known), 500)));
    when 'schedule_followup' then
      perform app.change_by_rule('public.capitra_investors', v.id,
        jsonb_build_object('next_follow_up_date', app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days')));
    when 'update_stage' then
      perform app.change_by_rule('public.capitra_investors', v.id, jsonb_build_object('stage', p_settings ->> 'stage'));
    when 'add_tag' then
      if not (p_settings ->> 'tag') = any (v.tags) then
        perform app.change_by_rule('public.capitra_investors', v.id, jsonb_build_object('tags', v.tags || (p_settings ->> 'tag')));
      end if;
    when 'log_activity' then
      insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, date)
      values (v.workspace_id, v.round_id, v.id, 'note', left(app.filled(p_settings ->> 'title', v_known), 1000), app.workspace_day(v.workspace_id));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.capitra_write_later(p_investor public.capitra_investors, p_subject text, p_text text, p_with_room boolean default false)
returns void language plpgsql security definer set search_path = '' as $$
begin
  if coalesce(trim(p_investor.email), '') = '' then raise exception '% has no e-mail address.', p_investor.name; end if;
  if app.is_suppressed(p_investor.workspace_id, p_investor.email) then
    raise exception '% can’t be written to: the mail came back, or they asked for no more.', p_investor.name;
  end if;
  perform public.schedule_work('capitra-letter', jsonb_build_object('investor_id', p_investor.id, 'author_id', auth.uid(),
    'subject', p_subject, 'text', p_text, 'with_room', p_with_room, 'lane', p_investor.id));
end $$;

create or replace function public.capitra_tell_of_letter(p_investor_id uuid, p_author_id uuid, p_reason text) returns void
language sql security definer set search_path = '' as $$
  select app.notify(i, 'email_failed', array[p_author_id], jsonb_build_object('severity', 'warning',
    'notice', format('The letter to %s was not sent', i.name), 'message', p_reason))
  from public.capitra_investors i where i.id = p_investor_id
$$;

select app.offer('public.capitra_tell_of_letter(uuid,uuid,text)', 'service_role');

create or replace function public.capitra_enroll(p_rule_id uuid, p_investors uuid[]) returns int
language plpgsql set search_path = '' as $$
declare v_found uuid[];
begin
  select coalesce(array_agg(i.id), '{}') into v_found
  from public.capitra_investors i join public.rules r on r.workspace_id = i.workspace_id and r.app = 'capitra/sequences'
  where r.id = p_rule_id and i.id = any (p_investors[:500]) and i.deleted_at is null and i.passed_on is null
    and i.workspace_id = any (app.my_workspaces('editor'));
  return app.begin_rule(p_rule_id, v_found);
end $$;

select app.offer('public.capitra_enroll(uuid,uuid[])', 'authenticated');

create or replace function app.begin_rule(p_rule_id uuid, p_record_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not exists (select from public.rules where id = p_rule_id and is_active) then
    raise exception 'Switch it on first.' using errcode = 'PT422';
  end if;
  with begun as (
    insert into public.rule_runs (workspace_id, rule_id, record_id, steps, author_id, chain_id, round)
    select r.workspace_id, r.id, record, r.steps, r.written_by, app.rule_chain(), 1
    from public.rules r cross join (select distinct unnest(p_record_ids) as record) chosen
    where r.id = p_rule_id
      and not exists (select from public.rule_runs where rule_id = r.id and record_id = record and status = 'active')
    on conflict (chain_id, rule_id, record_id) do nothing
    returning id, record_id
  )
  select count(public.schedule_work('rule', jsonb_build_object('run_id', id, 'lane', record_id))) into v_count from begun;
  return v_count;
end $$;
set check_function_bodies = on;
-- End of the functions.

do $$
declare v_table text;
begin
  foreach v_table in array '{capitra_updates,capitra_letters,capitra_documents,capitra_room_links,capitra_room_visits,capitra_room_requests}'::text[]
  loop
    perform app.protect_workspace(v_table::regclass);
    perform app.hide_from_held_back(v_table::regclass);
    perform app.announce(v_table::regclass);
  end loop;
end $$;
select app.touches('public.capitra_documents');
select app.protect_personal('public.capitra_preferences');

-- What was sent and read stands as it was; the server writes it.
revoke insert, update, delete on public.capitra_updates, public.capitra_letters, public.capitra_room_visits from authenticated;
revoke insert, update, delete on public.capitra_room_requests, public.capitra_room_links from authenticated;
grant update (status) on public.capitra_room_requests to authenticated;
grant insert (workspace_id, round_id, investor_id, expires_at), update (is_active, expires_at) on public.capitra_room_links to authenticated;
create policy ended on public.capitra_room_links as restrictive for update to authenticated using (is_active) with check (true);

select app.open_mail('capitra', 'app.capitra_told');
select app.open_outside('public.capitra_room_links', 'capitra', true);
select app.open_folder('capitra', 'app.capitra_may_use_files');
select app.keep_history('public.capitra_investors', 'capitra', 'investor', 'name', '?investor={id}');
select app.open_rules('capitra', 'public.capitra_investors', 'app.capitra_act', 'automations');
select app.open_rules('capitra/sequences', 'public.capitra_investors', 'app.capitra_act', 'outreach/email_sequences');
select app.repeat_work('capitra-morning', 'app.capitra_plan_day', 'workspace_id');

create trigger begin_days after insert on public.capitra_rounds for each row execute function app.capitra_begin_days();
create trigger tell_of_new after insert on public.capitra_investors referencing new table as added
  for each statement execute function app.capitra_tell_of_new();
create trigger tell_of_change after update of stage, warmth, committed_amount, wired_amount, passed_on, deleted_at on public.capitra_investors
  for each row execute function app.capitra_tell_of_change();
create trigger tell_of_activity after insert on public.capitra_activities referencing new table as added
  for each statement execute function app.capitra_tell_of_activity();
create trigger mail_notice after insert on public.notices for each row when (new.app = 'capitra')
  execute function app.capitra_mail_notice();
