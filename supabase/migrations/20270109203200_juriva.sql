-- A law practice: matters with everybody in them, their dates, papers and messages.

create table public.juriva_settings (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  key text not null check (key ~ '^[a-z]+\.[A-Za-z]{1,60}$'),
  value jsonb not null check (length(value::text) <= 2000),
  primary key (workspace_id, key)
);

create table app.juriva_numbers (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  last int not null default 1
);

create table public.juriva_matters (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  matter_number text not null check (length(matter_number) <= 100),
  title text not null check (trim(title) <> '' and length(title) <= 500),
  -- The first party that is a client, for lists.
  client text not null default '',
  practice_area text not null default 'contract' check (practice_area ~ '^[a-z][a-z0-9_]{0,59}$'),
  status text not null default 'intake' check (status in ('intake', 'active', 'negotiation', 'court', 'on_hold', 'closed')),
  description text check (length(description) <= 20000),
  -- What the client reads of it.
  client_summary text check (length(client_summary) <= 5000),
  responsible_id uuid default auth.uid() references auth.users (id) on delete set null,
  opened_on date not null check (opened_on between '1900-01-01' and '2999-12-31'),
  closed_on date,
  -- Its hours and invoices are those of a project in Fiscora.
  project_id uuid references public.ledgra_projects (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id),
  unique (workspace_id, matter_number)
);
create index on public.juriva_matters (workspace_id, updated_at desc, id);
create index on public.juriva_matters (workspace_id, status, opened_on);
create index on public.juriva_matters (responsible_id) where responsible_id is not null;
create index on public.juriva_matters (created_by) where created_by is not null;
create index on public.juriva_matters (project_id) where project_id is not null;

create table public.juriva_parties (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  matter_id uuid not null,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  role text not null default 'client' check (role in ('client', 'opposing', 'counsel', 'witness', 'related', 'court')),
  company text check (length(company) <= 300),
  email text check (length(email) <= 320),
  -- When it was last looked for among the parties of all matters.
  checked_at timestamptz,
  position int not null default 0,
  created_at timestamptz not null default now(),
  foreign key (matter_id, workspace_id) references public.juriva_matters (id, workspace_id) on delete cascade
);
create index on public.juriva_parties (matter_id, position, created_at, id);
create index on public.juriva_parties (workspace_id, role);
create index on public.juriva_parties (workspace_id, created_at) where checked_at is null;

create table public.juriva_conflicts (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  party_id uuid references public.juriva_parties (id) on delete set null,
  other_id uuid references public.juriva_parties (id) on delete set null,
  matter_id uuid references public.juriva_matters (id) on delete set null,
  other_matter_id uuid references public.juriva_matters (id) on delete set null,
  entity_a text not null,
  entity_b text not null,
  role_a text not null,
  role_b text not null,
  severity text not null check (severity in ('conflict', 'potential', 'clear')),
  reason text not null,
  notes text check (length(notes) <= 10000),
  waiver_reason text check (length(waiver_reason) <= 10000),
  waiver_granted_by text check (length(waiver_granted_by) <= 300),
  waiver_condition text check (length(waiver_condition) <= 10000),
  waived_at timestamptz,
  waived_by uuid references auth.users (id) on delete set null,
  waived_by_name text,
  resolved_at timestamptz,
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_by_name text,
  detected_at timestamptz not null default now()
);
create unique index on public.juriva_conflicts (least(party_id, other_id), greatest(party_id, other_id));
create index on public.juriva_conflicts (workspace_id, detected_at desc);
create index on public.juriva_conflicts (party_id);
create index on public.juriva_conflicts (other_id);
create index on public.juriva_conflicts (matter_id);
create index on public.juriva_conflicts (other_matter_id);

create table public.juriva_events (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  matter_id uuid,
  event_type text not null default 'deadline' check (event_type in ('hearing', 'deadline', 'filing', 'meeting', 'milestone')),
  title text not null check (trim(title) <> '' and length(title) <= 500),
  -- What calendar and clock show at the court.
  starts_on date check (starts_on between '1900-01-01' and '2999-12-31'),
  start_time time,
  end_time time,
  zone text not null default '' check (length(zone) <= 100),
  location text check (length(location) <= 500),
  description text check (length(description) <= 20000),
  is_urgent boolean not null default false,
  -- Whether its client sees it.
  for_client boolean not null default false,
  owner_id uuid references auth.users (id) on delete set null,
  position double precision not null default extract(epoch from now()),
  -- The moment from which it is late.
  due_at timestamptz,
  remind_at timestamptz,
  done_at timestamptz,
  done_by uuid references auth.users (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (starts_on is not null or event_type = 'milestone'),
  check (end_time is null or end_time >= start_time),
  foreign key (matter_id, workspace_id) references public.juriva_matters (id, workspace_id) on delete cascade
);
create index on public.juriva_events (workspace_id, starts_on, id);
create index on public.juriva_events (workspace_id, due_at) where done_at is null;
create index on public.juriva_events (matter_id, due_at);
create index on public.juriva_events (remind_at) where remind_at is not null;
create index on public.juriva_events (owner_id) where owner_id is not null;

create table public.juriva_notes (
  id uuid primary key default gen_random_uuid(),
  matter_id uuid not null references public.juriva_matters (id) on delete cascade,
  parent_id uuid,
  user_id uuid default auth.uid() references auth.users (id) on delete set null,
  content text not null check (trim(content) <> '' and length(content) <= 20000),
  is_resolved boolean not null default false,
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  created_at timestamptz not null default now(),
  unique (id, matter_id),
  foreign key (parent_id, matter_id) references public.juriva_notes (id, matter_id) on delete set null (parent_id)
);
create index on public.juriva_notes (matter_id, created_at);
create index on public.juriva_notes (parent_id) where parent_id is not null;

create table public.juriva_documents (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  matter_id uuid,
  title text not null check (trim(title) <> '' and length(title) <= 500),
  document_type text not null default 'brief' check (document_type ~ '^[a-z][a-z0-9_]{0,59}$'),
  status text not null default 'draft' check (status in ('draft', 'review', 'final', 'filed')),
  pages int not null default 1 check (pages between 1 and 100000),
  agreement_id uuid references public.inkseal_documents (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (matter_id, workspace_id) references public.juriva_matters (id, workspace_id) on delete cascade
);
create index on public.juriva_documents (workspace_id, updated_at desc, id);
create index on public.juriva_documents (matter_id) where matter_id is not null;
create index on public.juriva_documents (agreement_id) where agreement_id is not null;

create table public.juriva_findings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  document_id uuid not null references public.juriva_documents (id) on delete cascade,
  position int not null,
  requirement text not null,
  category text not null,
  severity text not null check (severity in ('high', 'medium', 'low')),
  status text not null check (status in ('compliant', 'warning', 'non-compliant')),
  details text not null,
  quote text,
  remediation text,
  checked_at timestamptz not null default now(),
  checked_by uuid references auth.users (id) on delete set null
);
create index on public.juriva_findings (document_id, position);
create index on public.juriva_findings (workspace_id);

create table public.juriva_threads (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  matter_id uuid,
  subject text not null check (trim(subject) <> '' and length(subject) <= 300),
  channel text not null check (channel in ('internal', 'client', 'opposing')),
  recipient_name text check (length(recipient_name) <= 300),
  recipient_email text check (length(recipient_email) <= 320),
  -- Colleagues who hear of each message.
  participants uuid[] not null default '{}' check (cardinality(participants) <= 200),
  last_message text not null default '',
  last_at timestamptz not null default now(),
  last_by uuid references auth.users (id) on delete set null,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  check ((channel = 'internal') = (recipient_email is null)),
  foreign key (matter_id, workspace_id) references public.juriva_matters (id, workspace_id) on delete cascade
);
create index on public.juriva_threads (workspace_id, last_at desc, id);
create index on public.juriva_threads (matter_id) where matter_id is not null;

create table public.juriva_messages (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  thread_id uuid not null references public.juriva_threads (id) on delete cascade,
  -- Nobody's account where it came from outside.
  sender_id uuid references auth.users (id) on delete set null,
  sender_name text not null,
  sender_email text,
  body text not null,
  earlier text,
  files jsonb not null default '[]',
  letter_id uuid unique,
  delivery text,
  delivery_error text,
  mail_id text,
  created_at timestamptz not null default clock_timestamp(),
  unique (thread_id, mail_id)
);
create index on public.juriva_messages (thread_id, created_at, id);
create index on public.juriva_messages (workspace_id);

create table public.juriva_thread_marks (
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  thread_id uuid not null references public.juriva_threads (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  read_at timestamptz,
  is_starred boolean not null default false,
  is_archived boolean not null default false,
  primary key (user_id, thread_id)
);
create index on public.juriva_thread_marks (thread_id);

create table public.juriva_client_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  matter_id uuid not null,
  email text not null check (length(email) <= 320),
  name text check (length(name) <= 300),
  token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  is_active boolean not null default true,
  expires_at timestamptz,
  seen_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (matter_id, email),
  foreign key (matter_id, workspace_id) references public.juriva_matters (id, workspace_id) on delete cascade
);
create index on public.juriva_client_links (workspace_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_write(
  p_ticket public.assistra_tickets, p_about text, p_text text, p_from_name text, p_is_automatic boolean, p_link text default null, p_to text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := coalesce(p_to, (select email from public.assistra_contacts where id = p_ticket.contact_id));
  v_mailbox constant text := (select address from public.assistra_mailboxes where workspace_id = p_ticket.workspace_id);
  v_link text := p_link;
  v_html text;
  v_plain text;
  v_fields jsonb;
begin
  if v_to is null then return null; end if;
  -- Whoever wrote to us first may be answered, however many they are: they, and not whom the ticket names since.
  perform public.count_letter(v_to, auth.uid(), p_ticket.workspace_id, p_about, case when exists (
    select from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null and lower(sender_email) = lower(v_to)) then 100000 end);

  if v_mailbox is null and v_link is null then
    v_link := app.assistra_link(p_ticket, 'ticket');
    p_text := p_text || E'\n\nTo answer, open:';
  end if;
  select html, plain, fields into v_html, v_plain, v_fields from app.letter_text(p_text, not p_is_automatic);
  if v_link is not null then
    v_html := v_html || format('<br><a href="{{suite_url}}/support/%1$s">{{suite_url}}/support/%1$s</a>', v_link);
    v_plain := v_plain || E'\n{{suite_url}}/support/' || v_link;
  end if;
  return app.send_letter('assistra', p_ticket.workspace_id, v_to, jsonb_build_object(
    'from_name', p_from_name, 'from_email', v_mailbox, 'is_automatic', p_is_automatic,
    'subject', '{{subject}}',
    'html', '<body><div dir="auto" style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">' || v_html || '</div></body>',
    'plain', v_plain,
    'fields', v_fields || jsonb_build_object('subject', format('Re: %s [#%s]', regexp_replace(p_ticket.subject, '^(re:\s*)+', '', 'i'), p_ticket.ticket_number))
  ), (select mail_id from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null order by created_at desc limit 1));
end $$;

create or replace function app.letter_text(p_text text, p_has_links boolean, out html text, out plain text, out fields jsonb)
language sql immutable set search_path = '' as $$
  select string_agg(case when part[1] is not null then '<br>' when part[3] !~ '\S' then part[3]
      when part[2] is null or not p_has_links then format('{{l%s}}', n) else format('<a href="{{l%1$s}}">{{l%1$s}}</a>', n) end, '' order by n),
    string_agg(case when part[1] is not null then E'\n' when part[3] !~ '\S' then part[3] else format('{{l%s}}', n) end, '' order by n),
    jsonb_object_agg('l' || n, coalesce(part[2], part[3], ''))
  from regexp_matches(p_text, '(\r?\n)|(https?://[^\s<>"]*[^\s<>".,;:!?)\]])|((?:(?!https?://[^\s<>"]*[^\s<>".,;:!?)\]])[^\r\n])+)', 'g')
    with ordinality p (part, n)
$$;

create or replace function public.juriva_unchecked_parties(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with fresh as materialized (
    select id, matter_id, name, company, email, role from public.juriva_parties
    where workspace_id = p_workspace_id and checked_at is null order by created_at, id limit 500
  )
  select jsonb_build_object(
    'fresh', coalesce((select jsonb_agg(to_jsonb(f)) from fresh f), '[]'),
    'known', case when exists (select from fresh) then public.juriva_known_parties(p_workspace_id, array(select distinct role from fresh)) else '[]' end)
$$;

select app.offer('public.juriva_unchecked_parties(uuid)', 'service_role');

create or replace function public.juriva_known_parties(p_workspace_id uuid, p_roles text[]) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('name', name, 'company', company, 'email', email, 'role', role, 'isOpen', is_open, 'ids', ids)), '[]') from (
    select min(p.name) as name, min(p.company) as company, p.email, p.role, m.status <> 'closed' as is_open, (array_agg(p.id order by p.created_at desc))[:10] as ids
    from public.juriva_parties p join public.juriva_matters m on m.id = p.matter_id
    where p.workspace_id = p_workspace_id and p.role = any (case when 'client' = any (p_roles) then '{client,opposing,witness,related}'::text[] else '{client}' end)
    group by lower(p.name), lower(p.company), p.email, p.role, m.status <> 'closed') k
$$;

select app.offer('public.juriva_known_parties(uuid,text[])', 'service_role');

create or replace function public.juriva_note_conflicts(p_workspace_id uuid, p_checked jsonb, p_found jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_checked uuid[];
  v_count int := 0;
  v record;
  v_conflict public.juriva_conflicts;
begin
  with seen as (select * from jsonb_populate_recordset(null::public.juriva_parties, p_checked)), done as (
    update public.juriva_parties p set checked_at = now() from seen s
    where p.id = s.id and p.workspace_id = p_workspace_id and (p.name, p.company, p.email, p.role) is not distinct from (s.name, s.company, s.email, s.role)
    returning p.id)
  select coalesce(array_agg(id), '{}') into v_checked from done;
  delete from public.juriva_conflicts where party_id = any (v_checked) and resolved_at is null and waived_at is null;
  for v in
    select a.id as party_id, b.id as other_id, a.name as entity_a, b.name as entity_b, a.role as role_a, b.role as role_b, a.matter_id,
      b.matter_id as other_matter_id, f.severity, left(f.reason, 2000) as reason, m.responsible_id, m.created_by
    from jsonb_to_recordset(p_found) f (party_id uuid, other_id uuid, severity text, reason text)
    join public.juriva_parties a on a.id = f.party_id join public.juriva_parties b on b.id = f.other_id join public.juriva_matters m on m.id = a.matter_id
    where a.id = any (v_checked) and a.workspace_id = p_workspace_id and b.workspace_id = p_workspace_id and a.matter_id <> b.matter_id
  loop
    insert into public.juriva_conflicts (workspace_id, party_id, other_id, matter_id, other_matter_id, entity_a, entity_b, role_a, role_b, severity, reason)
    values (p_workspace_id, v.party_id, v.other_id, v.matter_id, v.other_matter_id, v.entity_a, v.entity_b, v.role_a, v.role_b, v.severity, v.reason)
    on conflict (least(party_id, other_id), greatest(party_id, other_id)) do nothing returning * into v_conflict;
    continue when v_conflict.id is null;
    v_count := v_count + 1;
    perform app.happened(v_conflict, 'found', array[app.first_here(p_workspace_id, v.responsible_id, v.created_by)], jsonb_build_object(
      'by', 'The conflict check', 'severity', 'warning', 'notice', format('%s may be in conflict with %s', v.entity_a, v.entity_b), 'message', v.reason));
    v_conflict := null;
  end loop;
  return v_count;
end $$;

select app.offer('public.juriva_note_conflicts(uuid,jsonb,jsonb)', 'service_role');

create or replace function public.juriva_settle_conflict(p_id uuid, p_notes text default null, p_waiver jsonb default null) returns public.juriva_conflicts
language plpgsql security definer set search_path = '' as $$
declare v public.juriva_conflicts;
begin
  select * into v from public.juriva_conflicts where id = p_id and workspace_id = any (app.my_agreement_workspaces()) for update;
  if v.id is null then
    raise exception 'This conflict is not yours to decide, or it no longer exists.' using errcode = '42501';
  elsif v.resolved_at is not null or p_waiver is not null and v.waived_at is not null then
    raise exception 'Somebody has decided about this already.' using errcode = 'PT409';
  end if;
  if p_waiver is not null then
    if coalesce(trim(p_waiver ->> 'reason'), '') = '' or coalesce(trim(p_waiver ->> 'granted_by'), '') = '' then
      raise exception 'Say who granted the waiver, and why.' using errcode = '23514';
    end if;
    update public.juriva_conflicts set waived_at = now(), waived_by = auth.uid(), waived_by_name = app.person_label(auth.uid()),
      waiver_reason = trim(p_waiver ->> 'reason'), waiver_granted_by = trim(p_waiver ->> 'granted_by'), waiver_condition = nullif(trim(p_waiver ->> 'condition'), '')
    where id = p_id returning * into v;
    perform app.happened(v, 'waived', p_details => jsonb_build_object('message', v.waiver_reason));
  else
    update public.juriva_conflicts set severity = 'clear', resolved_at = now(), resolved_by = auth.uid(), resolved_by_name = app.person_label(auth.uid()),
      notes = coalesce(nullif(trim(p_notes), ''), notes) where id = p_id returning * into v;
    perform app.happened(v, 'cleared', p_details => jsonb_build_object('message', v.notes));
  end if;
  return v;
end $$;

select app.offer('public.juriva_settle_conflict(uuid,text,jsonb)', 'authenticated');

create or replace function app.open_matter_papers(p_ids uuid[], p_write boolean) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.juriva_documents where id = any (p_ids) and workspace_id = any (app.my_agreement_workspaces())
$$;

create or replace function app.juriva_text(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'title', d.title,
    'is_locked', exists (select from public.inkseal_documents where id = d.agreement_id and status <> all ('{declined,voided,expired}')),
    'variables', jsonb_build_object('matter', m.title, 'matter_number', m.matter_number, 'client', nullif(m.client, ''),
      'opposing_party', (select name from public.juriva_parties where matter_id = m.id and role = 'opposing' order by position, created_at, id limit 1),
      'attorney', app.person_label(m.responsible_id)),
    'recipients', '[]'::jsonb)
  from public.juriva_documents d left join public.juriva_matters m on m.id = d.matter_id where d.id = p_id
$$;

create or replace function app.juriva_follow_text(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.juriva_documents set updated_at = now() where id = p_id
$$;

create or replace function app.juriva_let_out(p_id uuid, p_agreement_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.juriva_documents set agreement_id = p_agreement_id where id = p_id
$$;

create or replace function app.juriva_tell_of_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.agreement_id is distinct from old.agreement_id and new.agreement_id is not null then perform app.happened(new, 'sent_to_sign'); end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'status', 'document_type'));
    if new.title <> old.title or new.matter_id is distinct from old.matter_id then perform app.refresh_texts('juriva_documents', array[new.id]); end if;
  end if;
  return null;
end $$;

create or replace function public.juriva_document_versions(p_ids uuid[]) returns table (document_id uuid, text_id uuid, version int)
language sql stable set search_path = '' as $$
  select d.record_id, d.id, coalesce((select max(version_number) from public.scrivana_versions v where v.document_id = d.id), 1)
  from public.scrivana_documents d where record_table = 'juriva_documents' and record_id = any (p_ids[:500])
$$;

select app.offer('public.juriva_document_versions(uuid[])', 'authenticated');

create or replace function app.juriva_complete_event() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.zone := coalesce(nullif(new.zone, ''), app.workspace_zone(new.workspace_id));
  begin
    -- Without an hour, the whole day is left.
    new.due_at := case when new.start_time is null then (new.starts_on + 1)::timestamp else new.starts_on + new.start_time end at time zone new.zone;
  exception when invalid_parameter_value then
    raise exception 'There is no time zone "%".', new.zone using errcode = '23514', detail = 'zone';
  end;
  new.remind_at := case when new.done_at is null then app.juriva_next_reminder(new, now()) end;
  return new;
end $$;

create or replace function app.juriva_next_reminder(p_event public.juriva_events, p_after timestamptz) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select min(at) from regexp_matches(app.juriva_setting(p_event.workspace_id, 'reminders.days'), '\d{1,3}', 'g') d,
    lateral (select (p_event.starts_on - d[1]::int + time '07:00') at time zone p_event.zone as at) a
  where at > p_after and at < p_event.due_at
$$;

create or replace function app.juriva_plan_reminders() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('juriva-remind', min(remind_at)) from new_rows;
  return null;
end $$;

create or replace function public.juriva_remind() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_events;
  v_matter public.juriva_matters;
begin
  for v in select * from public.juriva_events where remind_at <= now() order by remind_at limit 500 for update skip locked loop
    select * into v_matter from public.juriva_matters where id = v.matter_id;
    -- What ended while nothing ran is told as missed, and not as still to come.
    if v_matter.id is null or v_matter.status <> 'closed' then
      perform app.notify(v, 'due', array[app.first_here(v.workspace_id, v.owner_id, v_matter.responsible_id, v.created_by)], jsonb_build_object(
        'severity', case when v.is_urgent or v.starts_on <= (now() at time zone v.zone)::date then 'critical' else 'warning' end,
        'notice', case when v.due_at <= now() then format('“%s” was due on %s', v.title, app.written_day(v.starts_on))
          else format('“%s” is on %s%s', v.title, app.written_day(v.starts_on), coalesce(to_char(v.start_time, '" at "HH24:MI'), '')) end,
        'message', concat_ws(' · ', v_matter.matter_number, v_matter.title, v.location)));
    end if;
    -- The next one is worked out with each change.
    update public.juriva_events set remind_at = null where id = v.id;
  end loop;
  perform app.wake_work('juriva-remind', (select min(remind_at) from public.juriva_events));
end $$;

select app.offer('public.juriva_remind()', 'service_role');

create or replace function app.juriva_follow_settings() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.juriva_events set starts_on = starts_on where workspace_id = coalesce(new.workspace_id, old.workspace_id) and done_at is null and due_at > now();
  return null;
end $$;

create or replace function app.juriva_tell_of_event() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'added', array[new.owner_id], '{"notice": "A date was entered for you"}');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  elsif new.done_at is distinct from old.done_at then
    perform app.happened(new, case when new.done_at is null then 'reopened' else 'done' end);
  else
    perform app.happened(new, 'moved', array[new.owner_id], app.changes(old, new, 'starts_on', 'start_time', 'zone') || '{"notice": "A date was moved"}');
  end if;
  return null;
end $$;

create or replace function app.juriva_mail_notice() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.event in ('due', 'found', 'message', 'failed') and app.juriva_setting(new.workspace_id, 'reminders.mail') = 'true' then
    perform public.schedule_work('juriva-notice-mail', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  end if;
  return null;
end $$;

create or replace function public.juriva_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with today as materialized (
    select day, date_trunc('month', day)::date as month, (date_trunc('month', day) - interval '1 month')::date as last_month
    from (select app.workspace_day(p_workspace_id) as day) d
  ), counted as materialized (
    select status, practice_area, opened_on >= month as is_new, opened_on >= last_month and opened_on < month as was_new, count(*) as n
    from public.juriva_matters, today where workspace_id = p_workspace_id group by 1, 2, 3, 4
  ), late as materialized (
    select e.matter_id from public.juriva_events e join public.juriva_matters m on m.id = e.matter_id
    where e.workspace_id = p_workspace_id and e.done_at is null and e.due_at < now() and m.status <> 'closed' group by 1
  )
  select jsonb_build_object(
    'statuses', (select coalesce(jsonb_object_agg(status, n), '{}') from (select status, sum(n) as n from counted group by 1) s),
    'practices', (select coalesce(jsonb_object_agg(practice_area, n), '{}') from (select practice_area, sum(n) as n from counted where status <> 'closed' group by 1) s),
    'open', (select coalesce(sum(n) filter (where status <> 'closed'), 0) from counted),
    'opened', (select coalesce(sum(n) filter (where is_new), 0) from counted),
    'openedBefore', (select coalesce(sum(n) filter (where was_new), 0) from counted),
    'late', (select count(*) from late),
    'dueSoon', (select count(*) from public.juriva_events, today
      where workspace_id = p_workspace_id and done_at is null and due_at >= now() and starts_on <= day + 7),
    'conflicts', (select count(*) from public.juriva_conflicts where workspace_id = p_workspace_id and resolved_at is null and waived_at is null),
    'byMonth', (select jsonb_agg(jsonb_build_object('month', to_char(m, 'YYYY-MM'), 'opened', coalesce(opened, 0), 'closed', coalesce(closed, 0)) order by m)
      from today cross join generate_series(month - interval '11 months', month, interval '1 month') m
      left join (select date_trunc('month', opened_on) as at, count(*) as opened from public.juriva_matters
        where workspace_id = p_workspace_id and opened_on >= (select month - interval '11 months' from today) group by 1) o on o.at = m
      left join (select date_trunc('month', closed_on) as at, count(*) as closed from public.juriva_matters
        where workspace_id = p_workspace_id and closed_on >= (select month - interval '11 months' from today) group by 1) c on c.at = m))
$$;

select app.offer('public.juriva_figures(uuid)', 'authenticated');

create or replace function public.juriva_waiting(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'late', (select count(*) from public.juriva_events where workspace_id = p_workspace_id and done_at is null and due_at < now()),
    'conflicts', (select count(*) from public.juriva_conflicts where workspace_id = p_workspace_id and resolved_at is null and waived_at is null),
    'unread', (select count(*) from public.juriva_threads t left join public.juriva_thread_marks k on k.thread_id = t.id and k.user_id = auth.uid()
      where t.workspace_id = p_workspace_id and t.last_by is distinct from auth.uid() and t.last_at > coalesce(k.read_at, '-infinity')
        and not coalesce(k.is_archived, false) and (t.channel <> 'internal' or auth.uid() = any (t.participants || t.created_by))))
$$;

select app.offer('public.juriva_waiting(uuid)', 'authenticated');

create or replace function public.juriva_keep_findings(p_document_id uuid, p_reader uuid, p_findings jsonb, p_is_first boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.juriva_documents;
begin
  select * into v from public.juriva_documents where id = p_document_id for update;
  delete from public.juriva_findings where document_id = v.id and (p_is_first or requirement in (select f ->> 'requirement' from jsonb_array_elements(p_findings) f));
  insert into public.juriva_findings (workspace_id, document_id, position, requirement, category, severity, status, details, quote, remediation, checked_by)
  select v.workspace_id, v.id, (select coalesce(max(position), 0) from public.juriva_findings where document_id = v.id) + row_number() over (),
    requirement, category, severity, status, details, quote, remediation, p_reader
  from jsonb_populate_recordset(null::public.juriva_findings, p_findings);
  if p_is_first then perform app.happened(v, 'checked', p_details => jsonb_build_object('by', app.person_label(p_reader))); end if;
end $$;

select app.offer('public.juriva_keep_findings(uuid,uuid,jsonb,boolean)', 'service_role');

create or replace function app.juriva_setting(p_workspace_id uuid, p_key text) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select value #>> '{}' from public.juriva_settings where workspace_id = p_workspace_id and key = p_key),
    app.setting_defaults() #>> (array['juriva'] || string_to_array(p_key, '.')))
$$;

create or replace function public.juriva_is_open(p_workspace_id uuid) returns boolean language sql stable set search_path = '' as $$
  select coalesce(p_workspace_id = any (app.my_agreement_workspaces()), false)
$$;

select app.offer('public.juriva_is_open(uuid)', 'authenticated');

create or replace function app.juriva_next_number(p_workspace_id uuid) returns text language plpgsql security definer set search_path = '' as $$
declare
  v_last int;
  v_number text;
begin
  loop
    insert into app.juriva_numbers as n (workspace_id) values (p_workspace_id)
    on conflict (workspace_id) do update set last = n.last + 1 returning last into v_last;
    v_number := coalesce(app.juriva_setting(p_workspace_id, 'matters.prefix'), '') || to_char(app.workspace_day(p_workspace_id), 'YYMM') || '-'
      || case when v_last < 10000 then lpad(v_last::text, 4, '0') else v_last::text end;
    exit when not exists (select from public.juriva_matters where workspace_id = p_workspace_id and matter_number = v_number);
  end loop;
  return v_number;
end $$;

create or replace function app.juriva_complete_matter() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.matter_number := nullif(trim(new.matter_number), '');
  if new.matter_number is null then
    new.matter_number := case tg_op when 'UPDATE' then old.matter_number else app.juriva_next_number(new.workspace_id) end;
  end if;
  new.closed_on := case when new.status = 'closed' then coalesce(case tg_op when 'UPDATE' then old.closed_on end, app.workspace_day(new.workspace_id)) end;
  if new.responsible_id is not null and (tg_op = 'INSERT' or new.responsible_id is distinct from old.responsible_id) and not exists (
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.responsible_id and role <> 'guest')
  then
    raise exception 'Only people of the workspace can be responsible for a matter.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.juriva_tell_of_matter() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'opened', array[new.responsible_id], '{"notice": "A new matter is yours"}');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.status <> old.status then
      perform app.happened(new, 'status_changed', array[new.responsible_id], jsonb_build_object('from', old.status, 'to', new.status));
    end if;
    if new.responsible_id is distinct from old.responsible_id then
      perform app.happened(new, 'assigned', array[new.responsible_id], app.changes(old, new, 'responsible_id') || '{"notice": "A matter is yours now"}');
    end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'matter_number', 'practice_area', 'opened_on'));
  end if;
  return null;
end $$;

create or replace function public.juriva_open_matter(p_matter jsonb, p_parties jsonb) returns public.juriva_matters
language plpgsql set search_path = '' as $$
declare v public.juriva_matters;
begin
  if jsonb_array_length(app.list(p_parties)) > 500 then
    raise exception 'These are too many parties at once: at most 500 can be added.' using errcode = 'PT413';
  end if;
  insert into public.juriva_matters (workspace_id, matter_number, title, practice_area, status, description, client_summary, responsible_id, opened_on)
  select workspace_id, matter_number, title, coalesce(practice_area, 'contract'), coalesce(status, 'intake'), description, client_summary, responsible_id,
    coalesce(opened_on, app.workspace_day(workspace_id))
  from jsonb_populate_record(null::public.juriva_matters, p_matter) returning * into v;
  insert into public.juriva_parties (workspace_id, matter_id, name, role, company, email, position)
  select v.workspace_id, v.id, name, coalesce(role, 'client'), company, email, n
  from (select r.*, row_number() over () as n from jsonb_populate_recordset(null::public.juriva_parties, app.list(p_parties)) r) p;
  -- With its client's name, which comes from the parties.
  select * into v from public.juriva_matters where id = v.id;
  return v;
end $$;

select app.offer('public.juriva_open_matter(jsonb,jsonb)', 'authenticated');

create or replace function app.juriva_complete_party() returns trigger language plpgsql set search_path = '' as $$
begin
  new.name := trim(new.name);
  new.email := nullif(lower(trim(new.email)), '');
  if tg_op = 'INSERT' or (new.name, new.company, new.email, new.role) is distinct from (old.name, old.company, old.email, old.role) then
    new.checked_at := null;
  end if;
  return new;
end $$;

create or replace function app.juriva_follow_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.juriva_matters m set client = c.name
  from (
    select w.matter_id, coalesce((
      select p.name from public.juriva_parties p where p.matter_id = w.matter_id and role = 'client' order by position, created_at, id limit 1), '') as name
    from (select distinct matter_id from changed) w) c
  where m.id = c.matter_id and m.client <> c.name;
  if tg_op <> 'DELETE' then
    perform app.wake_work('juriva-conflicts', now(), jsonb_build_object('workspace_id', workspace_id))
    from (select distinct workspace_id from changed where checked_at is null) w;
  end if;
  return null;
end $$;

create or replace function app.juriva_tell_of_note() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_matter public.juriva_matters;
begin
  select * into v_matter from public.juriva_matters where id = new.matter_id;
  perform app.happened(v_matter, 'noted', app.people_named(v_matter.workspace_id, new.content) || array(
    select user_id from public.juriva_notes where id = new.parent_id), jsonb_build_object(
      'message', left(new.content, 500), 'notice', 'Somebody wrote to you in a matter', 'place', format('matter-detail/%s/notes', v_matter.id)));
  return null;
end $$;

create or replace function public.juriva_matter_states(p_ids uuid[])
returns table (matter_id uuid, next_title text, next_on date, late int, done int, steps int, documents int)
language sql stable set search_path = '' as $$
  select m.id, n.title, n.starts_on, e.late, e.done, e.steps, (select count(*)::int from public.juriva_documents d where d.matter_id = m.id)
  from public.juriva_matters m
  left join lateral (
    select title, starts_on from public.juriva_events where matter_id = m.id and done_at is null and due_at >= now() order by due_at, id limit 1) n on true
  left join lateral (
    select count(*) filter (where done_at is null and due_at < now())::int as late,
      count(*) filter (where event_type = 'milestone' and done_at is not null)::int as done,
      count(*) filter (where event_type = 'milestone')::int as steps
    from public.juriva_events where matter_id = m.id) e on true
  where m.id = any (p_ids[:500])
$$;

select app.offer('public.juriva_matter_states(uuid[])', 'authenticated');

create or replace function public.juriva_find(p_workspace_id uuid, p_words text[])
returns table (id uuid, kind text, title text, detail text) language sql stable set search_path = '' as $$
  with sought as (select array(select '%' || regexp_replace(w, '([\\%_])', '\\\1', 'g') || '%' from unnest(p_words[:8]) w) as patterns)
  (select m.id, 'matter', m.title, concat_ws(' · ', m.matter_number, nullif(m.client, '')) from public.juriva_matters m, sought
    where m.workspace_id = p_workspace_id and concat_ws(' ', m.title, m.matter_number, m.client) ilike all (patterns) order by m.updated_at desc limit 8)
  union all
  (select d.id, 'document', d.title, m.title from sought, public.juriva_documents d left join public.juriva_matters m on m.id = d.matter_id
    where d.workspace_id = p_workspace_id and d.title ilike all (patterns) order by d.updated_at desc limit 6)
  union all
  (select p.matter_id, 'party', p.name, m.title from sought, public.juriva_parties p join public.juriva_matters m on m.id = p.matter_id
    where p.workspace_id = p_workspace_id and concat_ws(' ', p.name, p.company, p.email) ilike all (patterns) order by p.created_at desc limit 6)
$$;

select app.offer('public.juriva_find(uuid,text[])', 'authenticated');

create or replace function public.juriva_matter_names(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(id, title, matter_number, client) order by status = 'closed', title, id), '[]')
  from public.juriva_matters where workspace_id = p_workspace_id
$$;

select app.offer('public.juriva_matter_names(uuid)', 'authenticated');

create or replace function public.juriva_contact_matters(p_workspace_id uuid, p_contacts jsonb) returns table (id text, matters int)
language sql stable set search_path = '' as $$
  with named as (
    select matter_id, lower(name) as key from public.juriva_parties where workspace_id = p_workspace_id
    union all select matter_id, email from public.juriva_parties where workspace_id = p_workspace_id and email is not null
  )
  select c ->> 'id', count(distinct matter_id)::int
  from jsonb_array_elements(p_contacts) c cross join jsonb_array_elements_text(c -> 'keys') k join named on named.key = k group by 1
$$;

select app.offer('public.juriva_contact_matters(uuid,jsonb)', 'authenticated');

create or replace function app.juriva_add_message(p_thread public.juriva_threads, p_message jsonb) returns public.juriva_messages
language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_messages;
  v_people uuid[];
begin
  insert into public.juriva_messages (workspace_id, thread_id, sender_id, sender_name, sender_email, body, earlier, files, mail_id)
  values (p_thread.workspace_id, p_thread.id, (p_message ->> 'sender_id')::uuid, left(coalesce(p_message ->> 'sender_name', 'Unknown'), 300),
    left(p_message ->> 'sender_email', 320), left(coalesce(nullif(trim(p_message ->> 'body', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_message ->> 'earlier', ''), 100000), app.list(p_message -> 'files'), left(nullif(p_message ->> 'mail_id', ''), 500))
  on conflict (thread_id, mail_id) do nothing returning * into v;
  if v.id is null then return v; end if;
  update public.juriva_threads set last_message = left(v.body, 300), last_at = v.created_at, last_by = v.sender_id where id = p_thread.id;
  select array_agg(user_id) into v_people from (
    select unnest(p_thread.participants || p_thread.created_by) as user_id union select unnest(app.people_named(p_thread.workspace_id, v.body))) p;
  -- Where nobody of them is left, whoever runs the workspace answers.
  if v.sender_id is null then v_people := v_people || app.first_here(p_thread.workspace_id, variadic v_people); end if;
  perform app.notify(p_thread, 'message', v_people, jsonb_build_object('notice', format('%s wrote: %s', v.sender_name, p_thread.subject), 'message', left(v.body, 300)));
  return v;
end $$;

create or replace function public.juriva_open_thread(p_thread jsonb, p_body text) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_threads := jsonb_populate_record(null::public.juriva_threads, p_thread);
begin
  if not coalesce(v.workspace_id = any (app.my_agreement_workspaces()), false) then
    raise exception 'You can''t write here.' using errcode = '42501';
  elsif v.channel <> 'internal' and not app.is_address(coalesce(trim(v.recipient_email), '')) then
    raise exception 'Write their address like name@example.com.' using errcode = '23514', detail = 'recipient_email';
  elsif v.channel = 'client' and v.matter_id is null then
    raise exception 'Choose the matter: the client reads this on its page.' using errcode = '23514', detail = 'matter_id';
  end if;
  insert into public.juriva_threads (workspace_id, matter_id, subject, channel, recipient_name, recipient_email, participants, created_by)
  values (v.workspace_id, v.matter_id, v.subject, v.channel, nullif(trim(v.recipient_name), ''),
    case when v.channel <> 'internal' then lower(trim(v.recipient_email)) end, coalesce(v.participants, '{}'), auth.uid())
  returning * into v;
  perform public.juriva_write(v.id, p_body);
  return v.id;
end $$;

select app.offer('public.juriva_open_thread(jsonb,text)', 'authenticated');

create or replace function public.juriva_write(p_thread_id uuid, p_body text) returns public.juriva_messages
language plpgsql security definer set search_path = '' as $$
declare
  v_thread public.juriva_threads;
  v public.juriva_messages;
begin
  select * into v_thread from public.juriva_threads where id = p_thread_id and workspace_id = any (app.my_agreement_workspaces()) for update;
  if v_thread.id is null then
    raise exception 'You can''t write here, or this conversation no longer exists.' using errcode = '42501';
  elsif coalesce(trim(p_body), '') = '' then
    raise exception 'Write something first.' using errcode = '23514', detail = 'body';
  end if;
  v := app.juriva_add_message(v_thread, jsonb_build_object('sender_id', auth.uid(), 'sender_name', app.person_label(auth.uid()), 'body', p_body));
  if v_thread.channel = 'opposing' then
    perform app.juriva_post(v_thread, v);
  elsif v_thread.channel = 'client' then
    -- The letter only tells that something waits on their page.
    perform public.schedule_work('juriva-tell-client', jsonb_build_object('link_id',
      app.juriva_client_link(v_thread.matter_id, v_thread.recipient_email, v_thread.recipient_name), 'message_id', v.id));
  end if;
  select * into v from public.juriva_messages where id = v.id;
  return v;
end $$;

select app.offer('public.juriva_write(uuid,text)', 'authenticated');

create or replace function app.juriva_post(p_thread public.juriva_threads, p_message public.juriva_messages) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_letter uuid;
  v_number constant text := (select matter_number from public.juriva_matters where id = p_thread.matter_id);
begin
  perform public.count_letter(p_thread.recipient_email, auth.uid(), p_thread.workspace_id, 'thread ' || p_thread.id,
    -- Whoever wrote to us may be answered.
    case when exists (select from public.juriva_messages where thread_id = p_thread.id and mail_id is not null) then 100000 end);
  select app.send_letter('juriva', p_thread.workspace_id, p_thread.recipient_email, jsonb_build_object(
      'from_name', p_message.sender_name, 'subject', '{{subject}}', 'plain', plain,
      'html', '<body><div dir="auto" style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">' || html || '</div></body>',
      'fields', fields || jsonb_build_object('subject', p_thread.subject || coalesce(format(' [%s]', v_number), ''))),
    (select mail_id from public.juriva_messages where thread_id = p_thread.id and mail_id is not null order by created_at desc limit 1))
  into v_letter from app.letter_text(p_message.body, true);
  update public.juriva_messages set letter_id = v_letter, delivery = 'waiting' where id = p_message.id;
end $$;

create or replace function app.juriva_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_message public.juriva_messages;
  v_thread public.juriva_threads;
begin
  for v in select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e loop
    select * into v_message from public.juriva_messages where letter_id = v.id;
    continue when v_message.id is null;
    select * into v_thread from public.juriva_threads where id = v_message.thread_id for update;
    if v.event = 'replied' then
      update public.juriva_messages set delivery = 'sent', delivery_error = null where id = v_message.id and delivery = 'uncertain';
      perform app.juriva_add_message(v_thread, jsonb_build_object('sender_name', coalesce(nullif(v.e ->> 'name', ''), v.e ->> 'from', v_thread.recipient_name),
        'sender_email', v.e -> 'from', 'body', v.e -> 'text', 'earlier', v.e -> 'earlier', 'files', v.e -> 'files', 'mail_id', v.e -> 'message_id'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.juriva_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000) where id = v_message.id;
      if v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.notify(v_thread, 'failed', array[app.first_here(v_thread.workspace_id, v_message.sender_id)], jsonb_build_object('severity', 'warning',
          'notice', format(case v.event when 'uncertain' then 'A letter to %s may not have arrived' else 'A letter to %s did not arrive' end, v_thread.recipient_email),
          'message', coalesce(v.e ->> 'error', v_thread.subject)));
      end if;
    end if;
  end loop;
end $$;

create or replace function app.juriva_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not p_write and not exists (select from unnest(p_paths) path where coalesce(app.as_id(split_part(path, '/', 1)) <> all (app.my_agreement_workspaces()), true))
$$;

create or replace function app.juriva_shown_matter(p_matter public.juriva_matters) returns jsonb
language sql stable security definer set search_path = '' as $$
  with steps as (select title, done_at, starts_on, position, created_at from public.juriva_events where matter_id = p_matter.id and event_type = 'milestone' and for_client)
  select jsonb_build_object(
    'id', p_matter.id, 'title', p_matter.title, 'number', p_matter.matter_number, 'practice', p_matter.practice_area, 'status', p_matter.status,
    'attorney', app.person_label(p_matter.responsible_id), 'description', coalesce(p_matter.client_summary, ''),
    'progress', (select case when p_matter.status = 'closed' then 100 else coalesce(round(100.0 * count(done_at) / nullif(count(*), 0)), 0) end from steps),
    'milestones', (select coalesce(jsonb_agg(jsonb_build_object('label', title, 'done', done_at is not null) order by position, starts_on, created_at), '[]') from steps),
    'nextDeadline', (select starts_on from public.juriva_events
      where matter_id = p_matter.id and for_client and done_at is null and due_at > now() order by due_at, id limit 1),
    'lastUpdate', greatest(p_matter.updated_at, (select max(updated_at) from public.juriva_events where matter_id = p_matter.id and for_client)))
$$;

create or replace function public.juriva_portal(p_workspace_id uuid, p_search text default '', p_from int default 0) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(app.juriva_shown_matter(m) order by m.status = 'closed', m.updated_at desc, m.id), '[]') from (
    select * from public.juriva_matters
    where workspace_id = p_workspace_id
      and concat_ws(' ', title, matter_number, client) ilike '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%'
    order by status = 'closed', updated_at desc, id offset greatest(p_from, 0) limit 50) m
$$;

select app.offer('public.juriva_portal(uuid,text,int)', 'authenticated');

create or replace function public.juriva_shown(p_matter_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select app.juriva_shown_matter(m) from public.juriva_matters m where id = p_matter_id
$$;

select app.offer('public.juriva_shown(uuid)', 'authenticated');

create or replace function app.juriva_client_link(p_matter_id uuid, p_email text, p_name text) returns uuid
language sql security definer set search_path = '' as $$
  insert into public.juriva_client_links as l (workspace_id, matter_id, email, name)
  select workspace_id, id, lower(trim(p_email)), nullif(trim(p_name), '') from public.juriva_matters where id = p_matter_id
  on conflict (matter_id, email) do update set is_active = true, name = coalesce(excluded.name, l.name) returning id
$$;

create or replace function public.juriva_invite_client(p_matter_id uuid, p_email text, p_name text default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  if not exists (select from public.juriva_matters where id = p_matter_id and workspace_id = any (app.my_agreement_workspaces())) then
    raise exception 'This matter is not yours to show, or it no longer exists.' using errcode = '42501';
  elsif not app.is_address(coalesce(trim(p_email), '')) then
    raise exception 'Write the address like name@example.com.' using errcode = '23514', detail = 'email';
  end if;
  v_id := app.juriva_client_link(p_matter_id, p_email, p_name);
  perform public.schedule_work('juriva-tell-client', jsonb_build_object('link_id', v_id, 'sender_id', auth.uid()));
  return v_id;
end $$;

select app.offer('public.juriva_invite_client(uuid,text,text)', 'authenticated');

create or replace function public.juriva_firm(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(nullif(trim(app.juriva_setting(p_workspace_id, 'portal.name')), ''), (select name from public.workspaces where id = p_workspace_id))
$$;

select app.offer('public.juriva_firm(uuid)', 'service_role');

create or replace function public.juriva_client_page(p_link_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.juriva_client_links;
  v_matter public.juriva_matters;
begin
  update public.juriva_client_links set seen_at = now() where id = p_link_id and is_active returning * into v_link;
  select * into v_matter from public.juriva_matters where id = v_link.matter_id;
  if v_matter.id is null then return null; end if;
  return jsonb_build_object(
    'firm', public.juriva_firm(v_link.workspace_id),
    'name', v_link.name, 'matter', app.juriva_shown_matter(v_matter),
    'threads', (
      select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'subject', t.subject, 'messages', (
        select jsonb_agg(jsonb_build_object('id', m.id, 'sender', m.sender_name, 'content', m.body, 'time', m.created_at, 'isOwn', m.sender_id is null) order by m.created_at, m.id)
        from public.juriva_messages m where m.thread_id = t.id)) order by t.last_at desc, t.id), '[]')
      from public.juriva_threads t where t.matter_id = v_link.matter_id and t.channel = 'client' and t.recipient_email = v_link.email));
end $$;

select app.offer('public.juriva_client_page(uuid)', 'service_role');

create or replace function public.juriva_client_writes(p_link_id uuid, p_thread_id uuid, p_body text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.juriva_client_links;
  v_thread public.juriva_threads;
  v_matter public.juriva_matters;
begin
  select * into v_link from public.juriva_client_links where id = p_link_id and is_active;
  select * into v_matter from public.juriva_matters where id = v_link.matter_id;
  if v_matter.id is null then return false; end if;
  if p_thread_id is null then
    insert into public.juriva_threads (workspace_id, matter_id, subject, channel, recipient_name, recipient_email, participants)
    values (v_link.workspace_id, v_link.matter_id, left(regexp_replace(trim(p_body), '\s+', ' ', 'g'), 80), 'client', v_link.name, v_link.email,
      array_remove(array[v_matter.responsible_id, v_link.created_by], null)) returning * into v_thread;
  else
    select * into v_thread from public.juriva_threads
    where id = p_thread_id and matter_id = v_link.matter_id and channel = 'client' and recipient_email = v_link.email for update;
    if v_thread.id is null then return false; end if;
  end if;
  perform app.juriva_add_message(v_thread, jsonb_build_object('sender_name', coalesce(v_link.name, v_link.email), 'sender_email', v_link.email, 'body', p_body));
  return true;
end $$;

select app.offer('public.juriva_client_writes(uuid,uuid,text)', 'service_role');

create or replace function app.juriva_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.juriva_matters;
  v_known jsonb;
begin
  select * into v from public.juriva_matters where id = p_record_id;
  v_known := to_jsonb(v) || p_details;
  case p_action
    when 'set_status' then perform app.change_by_rule('public.juriva_matters', p_record_id, jsonb_build_object('status', p_settings ->> 'status'));
    when 'send_notification' then
      perform app.notify(v, 'rule', array[app.first_here(v.workspace_id, v.responsible_id, v.created_by)],
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'add_deadline', 'add_milestone' then
      insert into public.juriva_events (workspace_id, matter_id, event_type, title, starts_on, owner_id, for_client)
      values (v.workspace_id, v.id, case p_action when 'add_deadline' then 'deadline' else 'milestone' end, app.filled(p_settings ->> 'title', v_known),
        app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days'), v.responsible_id, p_action = 'add_milestone');
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.setting_defaults() returns jsonb
language sql immutable set search_path = '' as $$
  select '{
  "fiscora": {
    "onboarding": {
      "version": 1,
      "answers": {
        "businessKind": "services",
        "tracksInventory": false,
        "runsPayroll": false,
        "usesProjects": false,
        "multiCurrency": false,
        "sendsEstimates": false,
        "usesPurchaseOrders": false,
        "teamSize": "solo",
        "wantsPortal": false
      }
    },
    "locale": {
      "number_format": "1,234.56",
      "currency_position": "prefix",
      "negative_style": "minus",
      "date_format": "MM/dd/yyyy",
      "time_format": "h:mm a",
      "first_day_of_week": 1,
      "language": "system",
      "timezone": "UTC",
      "working_days": [
        1,
        2,
        3,
        4,
        5
      ],
      "rtl_preview": false
    },
    "preferences": {
      "rounding": "half_up"
    },
    "invoicing": {
      "payment_terms_days": 14,
      "default_tax_rate": 0,
      "late_fee_enabled": false,
      "late_fee_basis": "percent",
      "late_fee_value": 1.5,
      "late_fee_grace_days": 3
    },
    "accounting_policy": {
      "basis": "accrual",
      "period_lock_strength": "soft",
      "period_lock_override_roles": [
        "owner",
        "admin"
      ],
      "retained_earnings_account": "3900",
      "rounding_account": "8900",
      "suspense_account": "1090",
      "auto_post_threshold": 0,
      "approval_required_over": 5000,
      "approval_enabled": false,
      "opening_balances_locked": false,
      "dimensions": [
        {
          "id": "class",
          "key": "class",
          "label": "Class",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "location",
          "key": "location",
          "label": "Location",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "project",
          "key": "project",
          "label": "Project",
          "required_on": [],
          "enabled": false
        }
      ]
    },
    "default_accounts": {},
    "banking": {
      "default_clearing_account": "1090",
      "default_fee_account": "6800",
      "default_interest_income_account": "7100",
      "default_interest_expense_account": "8100",
      "default_rounding_account": "8900",
      "statement_format": "auto",
      "csv_date_column": "Date",
      "csv_amount_column": "Amount",
      "csv_description_column": "Description",
      "csv_invert_amount": false,
      "ofx_strict_mode": false,
      "reconciliation_tolerance_amount": 0.05,
      "reconciliation_tolerance_days": 2,
      "match_confidence_threshold": 80,
      "auto_match_enabled": true,
      "rules": []
    },
    "fx": {
      "enabled_currencies": [
        "USD",
        "EUR",
        "GBP"
      ],
      "fx_provider": "ecb",
      "refresh_cadence": "daily",
      "rounding": "half_up",
      "rounding_precision": 2,
      "realized_gain_account": "7300",
      "realized_loss_account": "8300",
      "unrealized_gain_account": "7310",
      "unrealized_loss_account": "8310",
      "revaluation_enabled": false,
      "revaluation_cadence": "monthly",
      "revaluation_day": 1,
      "manual_rates": {}
    },
    "tax": {
      "registrations": [],
      "reverse_charge": false,
      "withholding_enabled": false,
      "withholding_rate": 0,
      "place_of_supply": "destination",
      "filing_frequency": "quarterly",
      "prices_include_tax": false
    },
    "einvoicing": {
      "regime": "",
      "vatNumber": "",
      "sellerName": ""
    },
    "automation": {
      "rules": [],
      "alerts": [],
      "schedules": []
    },
    "integrations": {
      "bank_feeds": [
        {
          "id": "plaid",
          "name": "Plaid",
          "status": "disconnected"
        },
        {
          "id": "yodlee",
          "name": "Yodlee",
          "status": "disconnected"
        },
        {
          "id": "truelayer",
          "name": "TrueLayer",
          "status": "disconnected"
        }
      ],
      "gateways": [
        {
          "id": "stripe",
          "name": "Stripe",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paddle",
          "name": "Paddle",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paypal",
          "name": "PayPal",
          "enabled": false,
          "default_for": []
        }
      ],
      "cross_apps": [
        {
          "id": "daymark",
          "label": "Daymark - book payment reminders",
          "enabled": true
        },
        {
          "id": "postara",
          "label": "Postara - send branded emails",
          "enabled": true
        },
        {
          "id": "inkseal",
          "label": "Inkseal - sign quotes and contracts",
          "enabled": false
        },
        {
          "id": "pactora",
          "label": "Pactora - attach engagement letters",
          "enabled": false
        },
        {
          "id": "crewden",
          "label": "Crewden - sync employees and payroll",
          "enabled": false
        }
      ],
      "storage_backend": "s3"
    },
    "ai": {
      "enabled": true,
      "default_model": "google/gemini-2.5-flash",
      "surfaces": {
        "categorisation": true,
        "receipt_ocr": true,
        "anomaly_detection": true,
        "narrative_reports": false,
        "search": true,
        "forecasting": false,
        "suggested_journals": false
      },
      "auto_apply_threshold": 0.85,
      "data_sharing": "anonymised",
      "retention_days": 30,
      "per_user_optout": true,
      "custom_instructions": ""
    },
    "data": {
      "backup": {
        "enabled": false,
        "frequency": "weekly",
        "hour": 2,
        "destination": "s3",
        "encrypt": true,
        "retain_count": 8
      },
      "retention": {
        "enabled": false,
        "documents_years": 7,
        "journals_years": 10,
        "audit_log_days": 365,
        "attachments_years": 7,
        "auto_purge": false
      },
      "gdpr": {
        "data_region": "auto",
        "allow_data_export_self_serve": true,
        "allow_deletion_self_serve": false
      }
    },
    "notifications": {
      "channels": {
        "in_app": {
          "enabled": true,
          "target": ""
        },
        "email": {
          "enabled": true,
          "target": ""
        },
        "browser_push": {
          "enabled": false,
          "target": ""
        },
        "mobile_push": {
          "enabled": false,
          "target": ""
        },
        "slack": {
          "enabled": false,
          "target": ""
        },
        "teams": {
          "enabled": false,
          "target": ""
        }
      },
      "events": {
        "invoice.paid": {
          "in_app": true,
          "email": false
        },
        "invoice.overdue": {
          "in_app": true,
          "email": true
        },
        "bill.due": {
          "in_app": true,
          "email": false
        },
        "bill.approved": {
          "in_app": true,
          "email": false
        },
        "low_stock": {
          "in_app": true,
          "email": false
        },
        "reconciliation.drift": {
          "in_app": true,
          "email": false
        },
        "approval.requested": {
          "in_app": true,
          "email": true
        },
        "payroll.run": {
          "in_app": true,
          "email": false
        },
        "period.closing": {
          "in_app": true,
          "email": false
        },
        "report.ready": {
          "in_app": true,
          "email": false
        },
        "tax.filing_due": {
          "in_app": true,
          "email": false
        }
      },
      "quiet_hours": {
        "enabled": false,
        "start": "21:00",
        "end": "07:00"
      },
      "digest": {
        "enabled": false,
        "frequency": "weekly",
        "day_of_week": 1,
        "hour": 8
      },
      "escalations": []
    }
  },
  "heraldo": {
    "campaign_sent": {
      "email": true,
      "in_app": true
    },
    "campaign_scheduled": {
      "email": false,
      "in_app": true
    },
    "campaign_failed": {
      "email": true,
      "in_app": true
    },
    "new_subscriber": {
      "email": false,
      "in_app": true
    },
    "subscriber_unsubscribed": {
      "email": false,
      "in_app": true
    },
    "subscriber_milestone": {
      "email": true,
      "in_app": true
    },
    "bounce_threshold": {
      "email": true,
      "in_app": true
    },
    "complaint_threshold": {
      "email": true,
      "in_app": true
    },
    "reputation_drop": {
      "email": true,
      "in_app": true
    },
    "automation_error": {
      "email": true,
      "in_app": true
    },
    "automation_completed": {
      "email": false,
      "in_app": true
    },
    "weekly_digest": {
      "email": true,
      "in_app": false
    },
    "monthly_report": {
      "email": true,
      "in_app": false
    }
  },
  "sharewick": {
    "snapshots": {
      "autoOnRoundClose": true,
      "autoOnGrantExercise": false,
      "maxRetention": 100,
      "labelFormat": "{event}, {date}"
    },
    "valuation_expiry": {
      "enabled": true,
      "email_admins": false,
      "windows": [
        90,
        30
      ]
    }
  },
  "dealwright": {
    "dealRotDays": 14,
    "currency": "USD",
    "winReasons": [
      "Best value proposition",
      "Strong relationship",
      "Superior product fit",
      "Competitive pricing",
      "Fast implementation"
    ],
    "lossReasons": [
      "Price too high",
      "Went with competitor",
      "Budget cut / no budget",
      "Timing not right",
      "Requirements changed",
      "No decision made",
      "Champion left company"
    ],
    "goals": [],
    "emailTemplates": [],
    "automations": [],
    "smartReminders": [
      {
        "id": "rem-inactivity-7",
        "name": "7-Day Inactivity Alert",
        "enabled": true,
        "type": "inactivity",
        "inactivityDays": 7,
        "notificationMessage": "No activity for 7 days — follow up!"
      },
      {
        "id": "rem-close-3",
        "name": "3 Days Before Close",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 3,
        "closeDateDirection": "before",
        "notificationMessage": "Deal closing in 3 days!"
      },
      {
        "id": "rem-overdue",
        "name": "Overdue Deal Alert",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 1,
        "closeDateDirection": "after",
        "notificationMessage": "Deal is past expected close date!"
      }
    ],
    "followUpSequences": [],
    "customTemplates": [],
    "playbooks": []
  },
  "pactora": {
    "general": {
      "orgName": "",
      "prefix": "PAC",
      "brandColor": "",
      "showLogo": true
    },
    "notif": {
      "contractCreated": false,
      "contractSigned": true,
      "approvalRequired": true,
      "obligationDue": true,
      "contractExpiring": true,
      "amendmentRequested": true,
      "expirationWarningDays": "30",
      "obligationReminderDays": "7",
      "renewalReminderDays": "30",
      "dailyDigest": false,
      "weeklyReport": false
    },
    "perm": {
      "requireApprovalForExecution": true,
      "dualSignature": false,
      "dualSignatureFrom": "100000",
      "restrictTemplateEditing": false,
      "dataRetentionDays": ""
    }
  },
  "juriva": {
    "matters": {
      "prefix": "M"
    },
    "reminders": {
      "days": "7, 1, 0",
      "mail": true
    },
    "portal": {
      "name": ""
    }
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.

select app.protect_workspace('public.juriva_settings', 'viewer', 'admin');
select app.protect_signing('public.juriva_matters'), app.protect_signing('public.juriva_parties'), app.protect_signing('public.juriva_conflicts'),
  app.protect_signing('public.juriva_events'), app.protect_signing('public.juriva_documents'), app.protect_signing('public.juriva_findings'),
  app.protect_signing('public.juriva_threads'), app.protect_signing('public.juriva_messages'), app.protect_signing('public.juriva_client_links');

-- Contacts, sources and checklists.
select app.hold_entries('juriva_entries');
create policy of_practice on public.juriva_entries as restrictive to authenticated
  using (workspace_id = any ((select app.my_agreement_workspaces())::uuid[]));

-- Numbers, clients and closing days are the database's own.
revoke insert, update on public.juriva_matters from authenticated;
grant insert (id, workspace_id, matter_number, title, practice_area, status, description, client_summary, responsible_id, opened_on, project_id),
  update (matter_number, title, practice_area, status, description, client_summary, responsible_id, opened_on, project_id)
  on public.juriva_matters to authenticated;
revoke insert, update on public.juriva_parties from authenticated;
grant insert (id, workspace_id, matter_id, name, role, company, email, position), update (name, role, company, email, position)
  on public.juriva_parties to authenticated;
revoke insert, update on public.juriva_documents from authenticated;
grant insert (id, workspace_id, matter_id, title, document_type, status), update (matter_id, title, document_type, status, pages)
  on public.juriva_documents to authenticated;
-- What was found, decided and said stands.
select app.only_read('public.juriva_conflicts'), app.only_read('public.juriva_findings'), app.only_read('public.juriva_threads'),
  app.only_read('public.juriva_messages');

select app.protect_personal('public.juriva_thread_marks', p_least => 'editor');

-- The client answers with this link, so nobody in the house holds it: it goes out by mail alone.
revoke insert, update, delete on public.juriva_client_links from authenticated;
grant update (is_active) on public.juriva_client_links to authenticated;
select app.open_outside('public.juriva_client_links', 'matter');

-- Whoever sees the matter reads its notes, and words are their writer's own.
select app.lock_table('public.juriva_notes');
create policy of_matter on public.juriva_notes to authenticated using (matter_id in (select id from public.juriva_matters));
create policy own_words on public.juriva_notes as restrictive for delete to authenticated using (user_id = (select auth.uid()));
revoke insert, update on public.juriva_notes from authenticated;
grant insert (matter_id, parent_id, content), update (is_resolved, resolved_by, resolved_at) on public.juriva_notes to authenticated;

select app.touches('public.juriva_matters'), app.touches('public.juriva_events'), app.touches('public.juriva_documents');
create trigger complete before insert or update on public.juriva_matters for each row execute function app.juriva_complete_matter();
create trigger complete before insert or update on public.juriva_parties for each row execute function app.juriva_complete_party();
create trigger complete before insert or update on public.juriva_events for each row execute function app.juriva_complete_event();
create trigger parties_added after insert on public.juriva_parties referencing new table as changed
  for each statement execute function app.juriva_follow_parties();
create trigger parties_changed after update on public.juriva_parties referencing new table as changed
  for each statement execute function app.juriva_follow_parties();
create trigger parties_removed after delete on public.juriva_parties referencing old table as changed
  for each statement execute function app.juriva_follow_parties();
create trigger dates_added after insert on public.juriva_events referencing new table as new_rows
  for each statement execute function app.juriva_plan_reminders();
create trigger dates_changed after update on public.juriva_events referencing new table as new_rows
  for each statement execute function app.juriva_plan_reminders();
create trigger follow after insert or delete or update on public.juriva_settings for each row execute function app.juriva_follow_settings();

select app.keep_history('public.juriva_matters', 'juriva', 'matter', 'title', 'matter-detail/{id}', 'id', p_remains => 'admin'),
  app.keep_history('public.juriva_documents', 'juriva/documents', 'document', 'title', 'editor/{id}', 'matter_id', p_remains => 'admin'),
  app.keep_history('public.juriva_events', 'juriva/dates', 'date', 'title', 'calendar/{id}', 'matter_id'),
  app.keep_history('public.juriva_conflicts', 'juriva/conflicts', 'conflict', 'entity_a', 'conflicts/{id}', 'matter_id'),
  app.keep_history('public.juriva_threads', 'juriva/messages', 'conversation', 'subject', 'messages/{id}', 'matter_id');
create trigger tell after insert or delete or update on public.juriva_matters for each row execute function app.juriva_tell_of_matter();
create trigger tell after insert or delete or update of title, status, document_type, matter_id, agreement_id on public.juriva_documents
  for each row execute function app.juriva_tell_of_document();
create trigger tell after insert or delete or update of starts_on, start_time, zone, done_at on public.juriva_events
  for each row execute function app.juriva_tell_of_event();
create trigger tell after insert on public.juriva_notes for each row execute function app.juriva_tell_of_note();
create trigger mail_practice_notice after insert on public.notices for each row
  when (new.app = 'juriva') execute function app.juriva_mail_notice();

select app.hold_texts('public.juriva_documents', 'app.open_matter_papers', 'app.juriva_text', 'app.juriva_follow_text', 'app.juriva_let_out');
select app.open_mail('juriva', 'app.juriva_told');
select app.open_folder('juriva', 'app.juriva_may_use_files', 'editor', 'editor');
select app.open_rules('juriva', 'public.juriva_matters', 'app.juriva_act', 'workflows');
select app.announce('public.juriva_settings', 'public.juriva_matters', 'public.juriva_parties', 'public.juriva_conflicts', 'public.juriva_events',
  'public.juriva_notes', 'public.juriva_documents', 'public.juriva_findings', 'public.juriva_threads', 'public.juriva_messages',
  'public.juriva_thread_marks', 'public.juriva_client_links', 'public.juriva_entries');
