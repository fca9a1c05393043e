-- Whoever has left a workspace no longer reads what its customers wrote, in old notices either.
create policy only_members on public.assistra_notifications as restrictive to authenticated
  using (workspace_id = any ((select app.my_workspaces())::uuid[]));

-- An article is its author's own.
create policy own_to_add on public.assistra_kb_articles as restrictive for insert to authenticated
  with check (author_id = (select auth.uid()));

-- Everybody has the open tickets in their list, so one must not fill it, nor name a day that no calendar knows.
alter table public.assistra_tickets
  add constraint tags_are_short check (length(tags::text) <= 20000) not valid,
  add constraint snoozed_until_a_day check (snoozed_until between '2000-01-01' and '3000-01-01') not valid;
alter table public.assistra_scheduled_messages
  add constraint scheduled_for_a_day check (scheduled_for between '2000-01-01' and '3000-01-01') not valid;
alter table public.assistra_macros add constraint actions_are_few
  check (case jsonb_typeof(actions) when 'array' then jsonb_array_length(actions) <= 100 else true end) not valid;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_write(
  p_ticket public.assistra_tickets, p_about text, p_text text, p_from_name text, p_is_automatic boolean, p_link text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := (select email from public.assistra_contacts where id = p_ticket.contact_id);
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
  select string_agg(case when line ~ '\S' then format('{{l%s}}', n) else '' end, '<br>' order by n),
    string_agg(case when line ~ '\S' then format('{{l%s}}', n) else '' end, E'\n' order by n),
    jsonb_object_agg('l' || n, line)
  into v_html, v_plain, v_fields
  from regexp_split_to_table(p_text, '\r?\n') with ordinality l (line, n);
  if v_link is not null then
    v_html := v_html || format('<br><a href="{{suite_url}}/support/%1$s">{{suite_url}}/support/%1$s</a>', v_link);
    v_plain := v_plain || E'\n{{suite_url}}/support/' || v_link;
  end if;
  return app.send_letter('assistra', p_ticket.workspace_id, v_to, jsonb_build_object(
    'from_name', p_from_name, 'from_email', v_mailbox, 'is_automatic', p_is_automatic,
    'subject', '{{subject}}',
    'html', '<body><div style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">' || v_html || '</div></body>',
    'plain', v_plain,
    'fields', v_fields || jsonb_build_object('subject', format('Re: %s [#%s]', regexp_replace(p_ticket.subject, '^(re:\s*)+', '', 'i'), p_ticket.ticket_number))
  ), (select mail_id from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null order by created_at desc limit 1));
end $$;

create or replace function app.assistra_link(p_ticket public.assistra_tickets, p_kind text) returns text
language sql security definer set search_path = '' as $$
  insert into public.assistra_outside_links (workspace_id, ticket_id, kind, expires_at)
  values (p_ticket.workspace_id, p_ticket.id, p_kind,
    case when p_kind = 'survey' or p_ticket.closed_at is not null then now() + interval '1 month' end)
  on conflict (ticket_id, kind) do update set is_active = true, expires_at = excluded.expires_at returning token
$$;

create or replace function app.assistra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_message public.assistra_messages;
  v_ticket public.assistra_tickets;
begin
  for v in select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e loop
    select * into v_ticket from public.assistra_tickets where id = app.assistra_ticket_of(v.id);
    continue when v_ticket.id is null;
    if v.event = 'replied' then
      perform app.assistra_receive(v_ticket, v.e || jsonb_build_object('mail_id', v.e -> 'message_id', 'email', v.e -> 'from'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.assistra_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000)
      where letter_id = v.id returning * into v_message;
      if v_message.id is not null and v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.assistra_tell(v_ticket, case when v_message.sender_id = any (app.assistra_agents(v_ticket.workspace_id))
            then array[v_message.sender_id] else app.assistra_responsible(v_ticket) end, 'failed',
          format('An answer in #%s did not arrive', v_ticket.ticket_number), v.e ->> 'error');
      end if;
    end if;
  end loop;
end $$;

create or replace function app.assistra_receive(p_ticket public.assistra_tickets, p_mail jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_contact public.assistra_contacts;
begin
  -- Their entry may have been deleted. Whoever writes again can be answered again.
  if p_ticket.contact_id is null and p_mail ->> 'email' ~ '^[^\s@,;<>]+@[^\s@,;<>]+$' and length(p_mail ->> 'email') <= 320 then
    p_ticket.contact_id := app.assistra_contact(p_ticket.workspace_id, jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name'));
    update public.assistra_tickets set contact_id = p_ticket.contact_id where id = p_ticket.id;
  end if;
  select * into v_contact from public.assistra_contacts where id = p_ticket.contact_id;
  insert into public.assistra_messages (workspace_id, ticket_id, body, earlier, sender_type, sender_name, sender_email, is_automatic, mail_id)
  values (p_ticket.workspace_id, p_ticket.id, left(coalesce(nullif(trim(p_mail ->> 'text', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_mail ->> 'earlier', ''), 100000), 'customer',
    left(coalesce(nullif(p_mail ->> 'name', ''), case when lower(p_mail ->> 'email') is distinct from lower(v_contact.email) then p_mail ->> 'email' end, v_contact.name), 300),
    left(coalesce(p_mail ->> 'email', v_contact.email), 320),
    coalesce((p_mail ->> 'is_automatic')::boolean, false), left(nullif(p_mail ->> 'mail_id', ''), 500))
  on conflict (workspace_id, mail_id) where mail_id is not null do nothing returning id into v_id;
  insert into public.assistra_attachments (workspace_id, message_id, file_name, file_size, file_key)
  select p_ticket.workspace_id, v_id, left(f ->> 'name', 500), (f ->> 'size')::bigint, f ->> 'key'
  from jsonb_array_elements(app.list(p_mail -> 'files')) f where v_id is not null;
end $$;

create or replace function app.assistra_sign() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.sender_id := auth.uid();
  if tg_table_name = 'assistra_messages' then
    if new.sender_type = 'customer' then
      select format('%s (noted by %s)', coalesce(c.name, 'Customer'), app.assistra_signature(auth.uid())), c.email
      into new.sender_name, new.sender_email
      from public.assistra_tickets t left join public.assistra_contacts c on c.id = t.contact_id where t.id = new.ticket_id;
      return new;
    end if;
  end if;
  new.sender_name := app.assistra_signature(auth.uid());
  new.sender_email := (select email from auth.users where id = auth.uid());
  return new;
end $$;

create or replace function app.assistra_follow_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v_is_first boolean;
begin
  select * into v_ticket from public.assistra_tickets where id = new.ticket_id for update;
  v_is_first := v_ticket.created_at = now();
  if new.is_internal then
    perform app.assistra_log(v_ticket, 'note');
    perform app.assistra_tell(v_ticket, array[v_ticket.assignee_id], 'note',
      format('%s wrote a note in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_tell_watchers(v_ticket, 'note', format('A note was written in #%s', v_ticket.ticket_number), v_ticket.assignee_id);
  elsif new.sender_type = 'customer' then
    -- Machines open nothing again, and nobody has to answer them.
    if new.is_automatic or v_is_first then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then status else 'open' end,
      waiting_since = coalesce(waiting_since, now()), snoozed_until = null
    where id = v_ticket.id returning * into v_ticket;
    perform app.assistra_tell(v_ticket, array(
        select unnest(app.assistra_responsible(v_ticket))
        -- They hear of it below.
        except select user_id from public.assistra_ticket_watchers where ticket_id = v_ticket.id and user_id is distinct from v_ticket.assignee_id), 'reply',
      format('%s answered in #%s', coalesce(new.sender_name, 'The customer'), v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_tell_watchers(v_ticket, 'reply', format('The customer answered in #%s', v_ticket.ticket_number), v_ticket.assignee_id);
    perform app.assistra_start_rules(v_ticket, 'customer_replied');
  else
    perform app.assistra_send(new.id);
    -- Only a person's answer is one.
    if new.is_automatic then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then 'open' else status end,
      first_response_at = coalesce(first_response_at, now()), waiting_since = null
    where id = v_ticket.id;
    perform app.assistra_tell_watchers(v_ticket, 'answer', format('%s answered the customer in #%s', new.sender_name, v_ticket.ticket_number));
    perform app.assistra_start_rules(v_ticket, 'agent_replied');
  end if;
  return null;
end $$;

create or replace function public.assistra_run_macro(p_macro_id uuid, p_ticket_ids uuid[], p_press uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_macros;
begin
  select * into v from public.assistra_macros where id = p_macro_id and (is_shared or created_by = auth.uid());
  perform app.assistra_require(v.workspace_id, 'editor');
  if cardinality(p_ticket_ids) > 1000 then
    raise exception 'Choose at most 1,000 tickets at once.' using errcode = 'PT422';
  end if;
  if app.begin_change(p_press, auth.uid()) is not null then return; end if;
  perform app.assistra_act(id, v.actions, auth.uid()) from public.assistra_tickets where id = any (p_ticket_ids) and workspace_id = v.workspace_id order by id;
  update public.assistra_macros set use_count = use_count + 1 where id = v.id;
  perform app.end_change(p_press, '{}');
end $$;

select app.offer('public.assistra_run_macro(uuid,uuid[],uuid)', 'authenticated');

create or replace function app.assistra_responsible(p_ticket public.assistra_tickets) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select case when p_ticket.assignee_id = any (agents) then array[p_ticket.assignee_id] else agents end
  from app.assistra_agents(p_ticket.workspace_id) agents
$$;

create or replace function app.assistra_route(
  p_workspace_id uuid, p_channel text, p_priority text, p_tags text[], p_open jsonb default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_routing_rules;
  v_present constant uuid[] := app.assistra_agents(p_workspace_id);
  v_agent uuid;
begin
  for v in
    select r.* from public.assistra_routing_rules r,
      lateral (select app.list(conditions -> 'channel') as channels, app.list(conditions -> 'priority') as priorities, app.list(conditions -> 'tags') as tags) c
    where workspace_id = p_workspace_id and is_active and agent_ids && v_present
      and (p_channel is null or channels = '[]' or channels ? p_channel)
      and (p_priority is null or priorities = '[]' or priorities ? p_priority)
      and (p_tags is null or tags = '[]' or tags ?| p_tags)
    order by position, created_at, id
  loop
    if v.strategy = 'least_busy' then
      select a.id into v_agent
      from unnest(v.agent_ids) with ordinality a (id, n), lateral (
        select case when p_open is not null then coalesce((p_open ->> a.id::text)::int, 0)
          else (select count(*) from public.assistra_tickets
            where assignee_id = a.id and workspace_id = p_workspace_id and status not in ('resolved', 'closed')) end as load) l
      where a.id = any (v_present) and (coalesce(v.max_open_tickets, 0) = 0 or load < v.max_open_tickets)
      order by load, n limit 1;
    else
      -- In one statement, so that two tickets at the same moment go to two people.
      update public.assistra_routing_rules r set last_assigned_index = (
        select (r.last_assigned_index::bigint + step) % cardinality(r.agent_ids) from generate_series(1, cardinality(r.agent_ids)) step
        where r.agent_ids[(r.last_assigned_index::bigint + step) % cardinality(r.agent_ids) + 1] = any (v_present)
        order by step limit 1)
      where id = v.id returning agent_ids[last_assigned_index + 1] into v_agent;
    end if;
    if v_agent is not null then return v_agent; end if;
  end loop;
  return null;
end $$;

create or replace function public.assistra_pass() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_ticket public.assistra_tickets;
  v_letter uuid;
begin
  for v in
    with missed as (
      select id, coalesce(first_response_at is null and first_response_missed_at is null and first_response_due <= now(), false) as is_first
      from public.assistra_tickets
      where paused_at is null and (
        first_response_at is null and first_response_missed_at is null and first_response_due <= now()
        or resolution_missed_at is null and resolution_due <= now())
      order by id limit 300 for update skip locked
    )
    update public.assistra_tickets t set
      first_response_missed_at = case when is_first then now() else first_response_missed_at end,
      resolution_missed_at = case when resolution_missed_at is null and resolution_due <= now() then now() else resolution_missed_at end
    from missed where t.id = missed.id returning t.id, is_first
  loop
    select * into v_ticket from public.assistra_tickets where id = v.id;
    perform app.assistra_log(v_ticket, case when v.is_first then 'first_response_missed' else 'resolution_missed' end);
    perform app.assistra_tell(v_ticket, app.assistra_responsible(v_ticket), 'deadline_missed', format('#%s waits too long', v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_start_rules(v_ticket, 'deadline_missed');
  end loop;

  for v in
    select * from public.assistra_scheduled_messages where status = 'pending' and coalesce(retry_at, scheduled_for) <= now()
    order by coalesce(retry_at, scheduled_for) limit 300 for update skip locked
  loop
    begin
      if v.sender_id is null or v.sender_id <> all (app.assistra_agents(v.workspace_id)) then
        raise exception 'Whoever wrote this may not answer customers any more.' using errcode = '42501';
      end if;
      insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal)
      values (v.workspace_id, v.ticket_id, v.body, v.sender_id, v.sender_name, v.sender_email, v.is_internal);
      update public.assistra_scheduled_messages set status = 'sent', error = null where id = v.id;
    exception
      when sqlstate 'PT429' then
        update public.assistra_scheduled_messages set retry_at = now() + interval '1 hour', error = sqlerrm where id = v.id;
      when others then
        update public.assistra_scheduled_messages set status = 'failed', error = sqlerrm where id = v.id;
        select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
        perform app.assistra_tell(v_ticket, app.assistra_responsible(v_ticket) || v.sender_id, 'failed',
          format('A scheduled answer in #%s was not sent', v_ticket.ticket_number), sqlerrm);
    end;
  end loop;

  -- What was solved a month ago is over: it leaves everybody's list. An answer opens it again.
  update public.assistra_tickets set status = 'closed' where id in (
    select id from public.assistra_tickets where status = 'resolved' and resolved_at <= now() - interval '30 days'
    order by resolved_at limit 300 for update skip locked);

  for v_ticket in select * from public.assistra_tickets where survey_due_at <= now() order by survey_due_at limit 100 for update skip locked loop
    begin
      v_letter := app.assistra_write(v_ticket, 'survey ' || v_ticket.id,
        format(E'How content are you with our help on “%s”?\n\nOne press is enough:', v_ticket.subject),
        (select name from public.workspaces where id = v_ticket.workspace_id), true, app.assistra_link(v_ticket, 'survey'));
      insert into public.assistra_csat_surveys (workspace_id, ticket_id, contact_name, letter_id)
      select v_ticket.workspace_id, v_ticket.id, (select name from public.assistra_contacts where id = v_ticket.contact_id), v_letter
      where v_letter is not null on conflict (ticket_id) do nothing;
      update public.assistra_tickets set survey_due_at = null where id = v_ticket.id;
    exception when others then
      -- Nobody waits for a survey.
      update public.assistra_tickets set survey_due_at = case when sqlstate = 'PT429' then now() + interval '1 hour' end where id = v_ticket.id;
    end;
  end loop;

  for v in
    select w.id, w.news, w.ticket_id, u.email, m.user_id is not null as is_member
    from public.assistra_ticket_watchers w join auth.users u on u.id = w.user_id
    left join public.workspace_members m on m.user_id = w.user_id and m.workspace_id = w.workspace_id
    where mail_due_at <= now() order by mail_due_at limit 100 for update of w skip locked
  loop
    begin
      select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
      if v.is_member then
        -- What was written stays here: a mail could be passed on.
        perform app.send_letter('assistra', v_ticket.workspace_id, v.email, jsonb_build_object(
          'is_automatic', true, 'subject', '{{subject}}',
          'fields', jsonb_build_object('subject', format('#%s %s', v_ticket.ticket_number, v_ticket.subject)),
          'html', format('<body><p>There is news in ticket #%s, which you watch (%s).</p><p><a href="{{suite_url}}/assistra/tickets/%s">Open the ticket</a></p></body>',
            v_ticket.ticket_number, v.news, v.ticket_id)));
      end if;
      update public.assistra_ticket_watchers set news = 0, mail_due_at = null where id = v.id;
    exception when others then
      update public.assistra_ticket_watchers set mail_due_at = now() + interval '1 hour' where id = v.id;
    end;
  end loop;

  delete from public.assistra_notifications where id in (
    select id from public.assistra_notifications where created_at < now() - interval '90 days' limit 1000);
  perform app.wake_work('assistra-pass', (
    select greatest(min(at), now() + interval '10 seconds') from (
      select min(first_response_due) as at from public.assistra_tickets
      where first_response_at is null and first_response_missed_at is null and paused_at is null
      union all select min(resolution_due) from public.assistra_tickets where resolution_missed_at is null and paused_at is null
      union all select min(coalesce(retry_at, scheduled_for)) from public.assistra_scheduled_messages where status = 'pending'
      union all select min(resolved_at) + interval '30 days' from public.assistra_tickets where status = 'resolved'
      union all select min(survey_due_at) from public.assistra_tickets where survey_due_at is not null
      union all select min(mail_due_at) from public.assistra_ticket_watchers where mail_due_at is not null) next));
end $$;

select app.offer('public.assistra_pass()', 'service_role');

create or replace function public.assistra_rename_tag(p_id uuid, p_name text) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_tags;
begin
  select * into v from public.assistra_tags where id = p_id for update;
  perform app.assistra_require(v.workspace_id, 'editor');
  if trim(p_name) = v.name then return; end if;
  if exists (select from public.assistra_tags where workspace_id = v.workspace_id and name = trim(p_name)) then
    raise exception 'There is a tag of this name already. Merge the two instead.' using errcode = 'PT409';
  end if;
  update public.assistra_tags set name = trim(p_name) where id = p_id;
end $$;

select app.offer('public.assistra_rename_tag(uuid,text)', 'authenticated');

create or replace function app.assistra_follow_tag() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.assistra_replace_tag(new.workspace_id, old.name, new.name);
  return null;
end $$;

create or replace function app.assistra_follow_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.paused_at is null then
    perform app.wake_work('assistra-pass', least(
      case when new.first_response_at is null and new.first_response_missed_at is null then new.first_response_due end,
      case when new.resolution_missed_at is null then new.resolution_due end));
  end if;
  perform app.wake_work('assistra-pass', coalesce(new.survey_due_at, case when new.status = 'resolved' then new.resolved_at + interval '30 days' end));
  if tg_op = 'INSERT' or app.assistra_is_quiet() then return null; end if;

  if new.status <> old.status then
    perform app.assistra_log(new, case
      when new.status = 'resolved' then 'resolved'
      when old.status in ('resolved', 'closed') and new.status in ('new', 'open') then 'reopened'
      else 'status_change' end, old.status, new.status);
    update public.assistra_outside_links set expires_at = new.closed_at + interval '1 month'
    where ticket_id = new.id and kind = 'ticket';
    perform app.assistra_tell_watchers(new, 'status_change', format('Ticket #%s is %s', new.ticket_number, replace(new.status, '_', ' ')));
    perform app.assistra_start_rules(new, 'status_changed');
  end if;
  if new.priority <> old.priority then
    perform app.assistra_log(new, 'priority_change', old.priority, new.priority);
    perform app.assistra_start_rules(new, 'priority_changed');
  end if;
  if new.contact_id is distinct from old.contact_id then perform app.assistra_end_links(array[new.id]); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.assistra_log(new, 'assignment',
      case when old.assignee_id is not null then app.person_label(old.assignee_id) end,
      case when new.assignee_id is null then 'nobody' else app.person_label(new.assignee_id) end);
    perform app.assistra_tell(new, array[new.assignee_id], 'assigned', format('Ticket #%s is yours now', new.ticket_number), new.subject);
    perform app.assistra_start_rules(new, 'assigned');
  end if;
  if new.tags <> old.tags then
    perform app.assistra_log(new, 'tag_added', null, tag) from unnest(new.tags) tag where tag <> all (old.tags);
    perform app.assistra_log(new, 'tag_removed', tag) from unnest(old.tags) tag where tag <> all (new.tags);
  end if;
  return null;
end $$;

create or replace function app.assistra_contact(p_workspace_id uuid, p_contact jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := nullif(trim(p_contact ->> 'email'), '');
  v_name constant text := left(coalesce(nullif(trim(p_contact ->> 'name'), ''), split_part(v_email, '@', 1)), 300);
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
    values (p_workspace_id, v_name, v_email, left(nullif(trim(p_contact ->> 'phone'), ''), 100))
    -- A colleague may have noted them down at this moment.
    on conflict (workspace_id, lower(email)) do update set email = excluded.email returning id into v_id;
  end if;
  return v_id;
end $$;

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

  perform app.assistra_log(v_ticket, 'created', p_actor => (select name from public.assistra_contacts where id = v_ticket.contact_id));
  perform app.assistra_tell(v_ticket, app.assistra_responsible(v_ticket), 'new_ticket', 'New ticket: ' || v_ticket.subject,
    format('#%s · %s priority via %s', v_number, v_priority, v_channel));
  if p_ticket -> 'is_automatic' is distinct from 'true' then perform app.assistra_start_rules(v_ticket, 'ticket_created'); end if;
  return v_ticket;
end $$;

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
set check_function_bodies = on;
-- End of the functions.

create trigger follow_address after update of email on public.assistra_contacts
  for each row when (lower(new.email) is distinct from lower(old.email)) execute function app.assistra_follow_address();
create trigger follow_name after update of name on public.assistra_tags
  for each row when (new.name <> old.name) execute function app.assistra_follow_tag();
