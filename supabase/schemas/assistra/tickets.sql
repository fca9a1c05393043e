create or replace function app.assistra_require(p_workspace_id uuid, p_role text) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_workspace_id is null or not p_workspace_id = any (app.my_workspaces(p_role)) then
    raise exception 'Your role in this workspace doesn’t allow this.' using errcode = '42501';
  end if;
end $$;

-- Those who may answer customers. Whoever has left is none of them, whatever still names them.
create or replace function app.assistra_agents(p_workspace_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id), '{}') from public.workspace_members
  where workspace_id = p_workspace_id and app.role_rank(role) >= app.role_rank('editor')
$$;

-- What the database knows better than any page: who changed it, since when it stands as it does, and until when it
-- has to be answered.
create or replace function app.assistra_complete_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_stands constant boolean := new.status not in ('new', 'open');
  v_is_over constant boolean := new.status in ('resolved', 'closed');
  v_policy public.assistra_sla_policies;
  v_pause interval;
begin
  if app.is_quiet() then return new; end if;
  new.updated_at := now();
  new.updated_by := auth.uid();
  if new.assignee_id is not null and (tg_op = 'INSERT' or new.assignee_id is distinct from old.assignee_id)
    and new.assignee_id <> all (app.assistra_agents(new.workspace_id))
  then
    raise exception 'Only people who may answer customers can have tickets.' using errcode = 'PT422';
  end if;

  if v_stands and new.paused_at is null then
    new.paused_at := now();
  elsif not v_stands and new.paused_at is not null then
    -- What was promised stands, whatever has been agreed on since.
    v_pause := now() - new.paused_at;
    new.paused_for := new.paused_for + v_pause;
    new.first_response_due := new.first_response_due + v_pause;
    new.resolution_due := new.resolution_due + v_pause;
    new.paused_at := null;
  end if;
  new.resolved_at := case when v_is_over then coalesce(new.resolved_at, now()) end;
  new.closed_at := case when new.status = 'closed' then coalesce(new.closed_at, now()) end;
  if v_is_over then new.waiting_since := null; end if;

  if tg_op = 'INSERT' or new.priority <> old.priority then
    select * into v_policy from public.assistra_sla_policies
    where workspace_id = new.workspace_id and priority = new.priority order by created_at, id limit 1;
    new.first_response_due := new.created_at + new.paused_for + v_policy.first_response_hours::float8 * interval '1 hour';
    new.resolution_due := new.created_at + new.paused_for + v_policy.resolution_hours::float8 * interval '1 hour';
  end if;

  if tg_op = 'INSERT' then return new; end if;
  if not v_is_over then
    new.survey_due_at := null;
    new.survey_email := null;
  elsif old.status not in ('resolved', 'closed') then
    -- An hour later, for somebody may open it again. Whoever answered could write an address of their own into the contact by then.
    select now() + interval '1 hour', c.email into new.survey_due_at, new.survey_email
    from public.assistra_settings s join public.assistra_contacts c on c.id = new.contact_id
    where s.workspace_id = new.workspace_id and s.has_surveys and c.email is not null
      -- Only machines wrote: nobody is there to ask.
      and (new.created_by is not null or exists (
        select from public.assistra_messages where ticket_id = new.id and sender_type = 'customer' and not is_automatic))
      and not exists (select from public.assistra_csat_surveys where ticket_id = new.id)
      and not exists (
        select from auth.users u where lower(u.email) = lower(c.email) and (u.id = auth.uid() or u.id = new.assignee_id or exists (
          select from public.assistra_messages where ticket_id = new.id and sender_type = 'agent' and sender_id = u.id)));
  end if;
  return new;
end $$;

-- Keeps who solved a ticket and how long that took, without the time in which it stood solved before. It stays true when
-- the customer writes again, and the ticket becomes more pressing than it was.
create or replace function app.assistra_note_solution(p_ticket public.assistra_tickets, p_is_solved boolean) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_is_solved then
    update app.assistra_solutions set reopened_at = now(), priority = p_ticket.priority where ticket_id = p_ticket.id and reopened_at is null;
    return;
  end if;
  insert into app.assistra_solutions (ticket_id, solved_at, assignee_id, took)
  select p_ticket.id, now(), p_ticket.assignee_id, now() - p_ticket.created_at - coalesce(sum(reopened_at - solved_at), interval '0')
  from app.assistra_solutions where ticket_id = p_ticket.id
  on conflict (ticket_id, solved_at) do update set reopened_at = null, assignee_id = excluded.assignee_id;
end $$;

-- What follows from a change: its line in the history, notices, rules, and when the pass looks after it next.
create or replace function app.assistra_follow_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.paused_at is null then
    perform app.wake_work('assistra-pass', least(
      case when new.first_response_at is null and new.first_response_missed_at is null then new.first_response_due end,
      case when new.resolution_missed_at is null then new.resolution_due end));
  end if;
  perform app.wake_work('assistra-pass', coalesce(new.survey_due_at, case when new.status = 'resolved' then new.resolved_at + interval '30 days' end));
  if tg_op = 'INSERT' or app.is_quiet() then return null; end if;

  if new.status <> old.status then
    if (new.resolved_at is null) <> (old.resolved_at is null) then
      perform app.assistra_note_solution(new, new.resolved_at is not null);
    end if;
    update public.assistra_outside_links set expires_at = new.closed_at + interval '1 month'
    where ticket_id = new.id and kind = 'ticket';
    perform app.happened(new, case
      when new.status = 'resolved' then 'resolved'
      when old.status in ('resolved', 'closed') and new.status in ('new', 'open') then 'reopened'
      else 'status_change' end, app.assistra_watching(new), jsonb_build_object('from', old.status, 'to', new.status,
        'notice', format('Ticket #%s is %s', new.ticket_number, replace(new.status, '_', ' '))));
    perform app.assistra_start_rules(new, 'status_changed');
  end if;
  if new.priority <> old.priority then
    perform app.happened(new, 'priority_change', '{}', jsonb_build_object('from', old.priority, 'to', new.priority));
    perform app.assistra_start_rules(new, 'priority_changed');
  end if;
  if new.contact_id is distinct from old.contact_id then perform app.assistra_end_links(array[new.id]); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.happened(new, 'assignment', array[new.assignee_id], jsonb_build_object(
      'from', case when old.assignee_id is not null then app.person_label(old.assignee_id) end,
      'to', case when new.assignee_id is null then 'nobody' else app.person_label(new.assignee_id) end,
      'notice', format('Ticket #%s is yours now', new.ticket_number)));
    perform app.assistra_start_rules(new, 'assigned');
  end if;
  if new.tags <> old.tags then
    perform app.happened(new, 'tag_added', '{}', jsonb_build_object('to', tag)) from unnest(new.tags) tag where tag <> all (old.tags);
    perform app.happened(new, 'tag_removed', '{}', jsonb_build_object('from', tag)) from unnest(old.tags) tag where tag <> all (new.tags);
  end if;
  return null;
end $$;

-- The contact that a ticket names: by its id, by the address, or a new one.
create or replace function app.assistra_contact(p_workspace_id uuid, p_contact jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := nullif(trim(p_contact ->> 'email'), '');
  v_name constant text := left(coalesce(nullif(trim(p_contact ->> 'name'), ''), split_part(v_email, '@', 1)), 300);
  v_phone constant text := left(nullif(trim(p_contact ->> 'phone'), ''), 100);
  v_id uuid;
begin
  if p_contact ? 'id' then
    return (select id from public.assistra_contacts where id = app.as_id(p_contact ->> 'id') and workspace_id = p_workspace_id);
  end if;
  if v_email !~ '^[^\s@,;<>]+@[^\s@,;<>]+$' then
    raise exception 'This is no e-mail address: %', v_email using errcode = 'PT422';
  end if;
  if v_name is null then return null; end if;
  select id into v_id from public.assistra_contacts where workspace_id = p_workspace_id and lower(email) = lower(v_email);
  if v_id is null then
    insert into public.assistra_contacts (workspace_id, name, email, phone)
    values (p_workspace_id, v_name, v_email, v_phone)
    -- A colleague may have noted them down at this moment.
    on conflict (workspace_id, lower(email)) do update set email = excluded.email returning id into v_id;
  else
    -- What wasn't known of them until now.
    update public.assistra_contacts set name = case when name = email then v_name else name end, phone = coalesce(phone, v_phone)
    where id = v_id and (name = email and v_name <> email or phone is null and v_phone is not null);
  end if;
  return v_id;
end $$;

-- Opens a ticket, whichever way it came: its contact, its number, who answers it, until when, and who hears of it.
-- Nobody else opens one.
create or replace function app.assistra_open_ticket(p_workspace_id uuid, p_ticket jsonb) returns public.assistra_tickets
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v_number int;
  v_priority constant text := coalesce(p_ticket ->> 'priority', 'medium');
  v_channel constant text := coalesce(nullif(p_ticket ->> 'channel', ''), 'email');
  v_tags constant text[] := array(
    select distinct trim(tag) from jsonb_array_elements_text(app.list(p_ticket -> 'tags')) tag where trim(tag) <> '');
begin
  -- Those who open tickets of one workspace take turns here: numbers have no gaps, and nobody gets two at once.
  insert into app.assistra_numbers as n (workspace_id, last_number) values (p_workspace_id, 1)
  on conflict (workspace_id) do update set last_number = n.last_number + 1 returning last_number into v_number;
  insert into public.assistra_tickets
    (workspace_id, ticket_number, subject, description, priority, channel, tags, contact_id, assignee_id, created_by, waiting_since)
  values (p_workspace_id, v_number, left(coalesce(nullif(trim(p_ticket ->> 'subject'), ''), '(no subject)'), 500),
    left(coalesce(p_ticket ->> 'description', ''), 20000), v_priority, v_channel, v_tags,
    app.assistra_contact(p_workspace_id, p_ticket -> 'contact'),
    coalesce(app.as_id(p_ticket ->> 'assignee_id'), app.assistra_route(p_workspace_id, v_channel, v_priority, v_tags)),
    auth.uid(), now())
  returning * into v_ticket;

  perform app.happened(v_ticket, 'created', '{}', jsonb_build_object('by', (select name from public.assistra_contacts where id = v_ticket.contact_id)));
  perform app.notify(v_ticket, 'created', app.assistra_responsible(v_ticket), jsonb_build_object(
    'notice', 'New ticket: ' || v_ticket.subject, 'message', format('#%s · %s priority via %s', v_number, v_priority, v_channel)));
  if p_ticket -> 'is_automatic' is distinct from 'true' then perform app.assistra_start_rules(v_ticket, 'ticket_created'); end if;
  return v_ticket;
end $$;

-- A ticket that somebody types, as while on the phone.
create or replace function public.assistra_create_ticket(p_workspace_id uuid, p_ticket jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'editor');
  return (app.assistra_open_ticket(p_workspace_id, p_ticket - 'is_automatic')).id;
end $$;
select app.offer('public.assistra_create_ticket(uuid,jsonb)', 'authenticated');

-- Tickets of another program, or of another workspace, as they stand: nobody is told, nothing is promised and no rule acts. They
-- keep their numbers where these are free. What is here already, by its subject, its customer and its moment, is left out.
create or replace function public.assistra_import_tickets(p_workspace_id uuid, p_tickets jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_ticket public.assistra_tickets;
  v_added public.assistra_tickets[] := '{}';
  v_contact uuid;
  v_created timestamptz;
  v_solved timestamptz;
  v_number int;
begin
  perform app.assistra_require(p_workspace_id, 'editor');
  if jsonb_array_length(p_tickets) > 500 then raise exception 'Bring in at most 500 tickets at a time.' using errcode = 'PT413'; end if;
  perform set_config('app.is_quiet', 'on', true);
  insert into app.assistra_numbers (workspace_id, last_number) values (p_workspace_id, 0) on conflict do nothing;
  -- Those who open tickets of one workspace take turns.
  perform from app.assistra_numbers where workspace_id = p_workspace_id for update;
  for v in select * from jsonb_array_elements(p_tickets) loop
    v_created := least(coalesce((v ->> 'created_at')::timestamptz, now()), now());
    v_solved := case when v ->> 'status' in ('resolved', 'closed') then
      greatest(v_created, least(coalesce((v ->> 'resolved_at')::timestamptz, v_created), now())) end;
    v_contact := app.assistra_contact(p_workspace_id, v -> 'contact');
    continue when exists (
      select from public.assistra_tickets where workspace_id = p_workspace_id and created_at = v_created
        and subject = left(trim(v ->> 'subject'), 500) and contact_id is not distinct from v_contact);
    v_number := nullif((v ->> 'number')::int, 0);
    if v_number is null or v_number not between 1 and 9999999
      or exists (select from public.assistra_tickets where workspace_id = p_workspace_id and ticket_number = v_number)
    then
      v_number := (select last_number + 1 from app.assistra_numbers where workspace_id = p_workspace_id);
    end if;
    update app.assistra_numbers set last_number = greatest(last_number, v_number) where workspace_id = p_workspace_id;
    insert into public.assistra_tickets (workspace_id, ticket_number, subject, description, status, priority, channel, tags, contact_id, assignee_id,
      created_by, created_at, updated_at, resolved_at, closed_at, paused_at, waiting_since, satisfaction_rating)
    select p_workspace_id, v_number, left(trim(v ->> 'subject'), 500), left(coalesce(v ->> 'description', ''), 20000), v ->> 'status', v ->> 'priority',
      coalesce(nullif(v ->> 'channel', ''), 'other'), array(select trim(t) from jsonb_array_elements_text(app.list(v -> 'tags')) with ordinality e (t, n) where trim(t) <> '' order by n),
      v_contact, (select a from unnest(app.assistra_agents(p_workspace_id)) a where a = app.as_id(v ->> 'assignee_id')),
      auth.uid(), v_created, now(), v_solved, case when v ->> 'status' = 'closed' then v_solved end,
      case when v ->> 'status' not in ('new', 'open') then coalesce(v_solved, now()) end,
      case when v ->> 'status' in ('new', 'open') then v_created end, (v ->> 'rating')::int
    returning * into v_ticket;
    if v_solved is not null then
      insert into app.assistra_solutions (ticket_id, solved_at, assignee_id, took) values (v_ticket.id, v_solved, v_ticket.assignee_id, v_solved - v_created);
    end if;
    v_added := v_added || v_ticket;
  end loop;
  if v_added <> '{}' then perform app.happened(v_added, 'created'); end if;
  perform set_config('app.is_quiet', '', true);
  return cardinality(v_added);
end $$;
select app.offer('public.assistra_import_tickets(uuid,jsonb)', 'authenticated');

-- Whoever the tickets no longer belong to, or got their mail by a slip of the pen, reads and answers them no more. The
-- next letter brings the right customer a link of their own.
create or replace function app.assistra_end_links(p_ticket_ids uuid[]) returns void
language sql security definer set search_path = '' as $$
  delete from public.assistra_outside_links where ticket_id = any (p_ticket_ids) and kind = 'ticket'
$$;

create or replace function app.assistra_follow_address() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.assistra_end_links(array(select id from public.assistra_tickets where contact_id = new.id));
  return null;
end $$;

-- A contact's new name shows in the lists that others have open.
create or replace function app.assistra_follow_contact() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_kept_change('assistra_tickets', new.workspace_id, array_agg(id), '')
  from public.assistra_tickets where contact_id = new.id and status <> 'closed' having count(*) > 0;
  return null;
end $$;

-- A text as it is searched. Chinese and Japanese are written without blanks: there, each sign is a word.
create or replace function app.assistra_words(p_text text) returns text language sql immutable set search_path = '' as $$
  select case when octet_length(p_text) = length(p_text) then lower(p_text)
    else regexp_replace(app.search_form(p_text), '([\u3005-\u3007\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff])', ' \1 ', 'g') end
$$;

-- Tickets whose number, subject, customer or words match: the latest first, with what was found.
create or replace function public.assistra_find_tickets(p_workspace_id uuid, p_text text, p_most int default 100)
returns table (ticket_id uuid, excerpt text) language plpgsql stable security definer set search_path = '' as $$
declare
  v_text constant text := app.search_form(left(trim(p_text), 200));
  -- "#12" is a ticket, not a word. Signs without blanks between them stand in their order.
  v_plain constant tsquery := case when v_text !~ '^#\d+$' then (
    select string_agg(query::text, ' & ')::tsquery from (
      select case when app.assistra_words(word) <> word then phraseto_tsquery('simple', app.assistra_words(word))
        else plainto_tsquery('simple', word) end as query
      from regexp_split_to_table(v_text, '\s+') word) q
    where numnode(query) > 0) end;
  -- People search while they type the last word.
  v_query constant tsquery := case when numnode(v_plain) > 0 then (v_plain::text || ':*')::tsquery end;
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return query
    with found as (
      select t.id, null::text as words from public.assistra_tickets t
      where t.workspace_id = p_workspace_id and v_text ~ '^#?\d{1,9}$' and t.ticket_number = ltrim(v_text, '#')::int
      union all
      (select t.id, null from public.assistra_tickets t
      where to_tsvector('simple', app.assistra_words(t.subject)) @@ v_query and t.workspace_id = p_workspace_id limit 2000)
      union all
      (select t.id, c.email from public.assistra_contacts c join public.assistra_tickets t on t.contact_id = c.id
      where to_tsvector('simple', app.assistra_words(c.name || ' ' || coalesce(c.email, ''))) @@ v_query
        and c.workspace_id = p_workspace_id limit 2000)
      union all
      (select m.ticket_id, m.body from public.assistra_messages m
      where to_tsvector('simple', app.assistra_words(left(m.body, 20000))) @@ v_query and m.workspace_id = p_workspace_id limit 2000)
    )
    select t.id, (select left(regexp_replace(
        substr(f.words, greatest(1, strpos(app.search_form(f.words), split_part(v_text, ' ', 1)) - 40)), '\s+', ' ', 'g'), 160)
      from found f where f.id = t.id order by f.words is not null limit 1)
    from public.assistra_tickets t where t.id in (select id from found)
    order by t.updated_at desc, t.id limit least(p_most, 500);
end $$;
select app.offer('public.assistra_find_tickets(uuid,text,integer)', 'authenticated');
