-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.assistra_tell(assistra_tickets,uuid[],text,text,text);

drop function app.dealwright_notify(uuid,uuid,text,text,text,uuid);

drop function app.dealwright_is_quiet();

drop function app.workstep_is_quiet();

drop function app.workstep_name_of(uuid);

drop function app.workstep_log(uuid,uuid,uuid,text,text,text,text,text);

drop function app.workstep_notify(uuid,uuid,text,text,text,uuid,uuid,uuid);

drop function app.assistra_log(assistra_tickets,text,text,text,text);

drop function app.assistra_is_quiet();

drop function app.assistra_tell_watchers(assistra_tickets,text,text,uuid[]);

drop function app.workstep_notify_of(uuid,uuid,uuid,text,text,text,uuid[],text[]);

drop function app.remind(anyelement,text,uuid[],jsonb);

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
      perform app.assistra_receive(v_ticket, v.e || jsonb_build_object('letter_id', v.id, 'mail_id', v.e -> 'message_id', 'email', v.e -> 'from'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.assistra_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000)
      where letter_id = v.id returning * into v_message;
      if v_message.id is not null and v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.notify(v_ticket, 'failed', case when v_message.sender_id = any (app.assistra_agents(v_ticket.workspace_id))
            then array[v_message.sender_id] else app.assistra_responsible(v_ticket) end, jsonb_build_object(
          'notice', format(case v.event when 'uncertain' then 'An answer in #%s may not have arrived' else 'An answer in #%s did not arrive' end,
            v_ticket.ticket_number), 'message', v.e ->> 'error', 'severity', 'warning'));
      end if;
    end if;
  end loop;
end $$;

create or replace function public.assistra_note_reading(p_mailbox_id uuid, p_has_more boolean, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_former public.assistra_mailboxes;
begin
  select * into v_former from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_former.id is null then return; end if;
  update public.assistra_mailboxes set error = left(p_error, 1000),
    read_at = case when p_error is null then now() else read_at end,
    failed_since = case when p_error is not null then coalesce(failed_since, now()) end
  where id = p_mailbox_id;
  if p_error is not null and v_former.failed_since < now() - interval '10 minutes' and v_former.failed_since > now() - interval '12 minutes' then
    perform app.notify(v_former, 'failed', app.assistra_admins(v_former.workspace_id), jsonb_build_object(
      'notice', 'Mail from customers can’t be read', 'message', p_error, 'severity', 'warning'));
  end if;
  perform app.wake_work('assistra-mailbox', now() + case when p_has_more then interval '0' else interval '45 seconds' end,
    jsonb_build_object('mailbox_id', p_mailbox_id, 'lane', p_mailbox_id));
end $$;

select app.offer('public.assistra_note_reading(uuid,boolean,text)', 'service_role');

create or replace function app.assistra_follow_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v_is_first boolean;
  v_asked uuid[];
begin
  select * into v_ticket from public.assistra_tickets where id = new.ticket_id for update;
  v_is_first := v_ticket.created_at = now();
  if new.is_internal then
    v_asked := app.people_named(new.workspace_id, new.body);
    perform app.happened(v_ticket, 'note', app.assistra_watching(v_ticket, v_asked || v_ticket.assignee_id), jsonb_build_object(
      'notice', format('A note was written in #%s', v_ticket.ticket_number)));
    perform app.notify(v_ticket, 'mention', v_asked, jsonb_build_object(
      'notice', format('%s asks you in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number), 'message', new.body));
    perform app.notify(v_ticket, 'note', array(select v_ticket.assignee_id except select unnest(v_asked)), jsonb_build_object(
      'notice', format('%s wrote a note in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number)));
  elsif new.sender_type = 'customer' then
    -- Machines open nothing again, and nobody has to answer them.
    if new.is_automatic or v_is_first then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then status else 'open' end,
      waiting_since = coalesce(waiting_since, now()), snoozed_until = null
    where id = v_ticket.id returning * into v_ticket;
    perform app.notify(v_ticket, 'reply', array(
        select unnest(app.assistra_responsible(v_ticket))
        -- They hear of it below.
        except select user_id from public.assistra_ticket_watchers where ticket_id = v_ticket.id and user_id is distinct from v_ticket.assignee_id),
      jsonb_build_object('notice', format('%s answered in #%s', coalesce(new.sender_name, 'The customer'), v_ticket.ticket_number)));
    perform app.notify(v_ticket, 'reply', app.assistra_watching(v_ticket, array[v_ticket.assignee_id]), jsonb_build_object(
      'notice', format('The customer answered in #%s', v_ticket.ticket_number)));
    perform app.assistra_start_rules(v_ticket, 'customer_replied');
  else
    perform app.assistra_send(new.id);
    -- Only a person's answer is one.
    if new.is_automatic then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then 'open' else status end,
      first_response_at = coalesce(first_response_at, now()), waiting_since = null
    where id = v_ticket.id;
    perform app.notify(v_ticket, 'answer', app.assistra_watching(v_ticket), jsonb_build_object(
      'notice', format('%s answered the customer in #%s', new.sender_name, v_ticket.ticket_number)));
    perform app.assistra_start_rules(v_ticket, 'agent_replied');
  end if;
  return null;
end $$;

create or replace function app.assistra_watching(p_ticket public.assistra_tickets, p_but uuid[] default '{}') returns uuid[]
language plpgsql security definer set search_path = '' as $$
declare v_users uuid[];
begin
  with told as (
    update public.assistra_ticket_watchers
    set news = news + 1, mail_due_at = coalesce(mail_due_at, now() + interval '5 minutes')
    where ticket_id = p_ticket.id and user_id is distinct from auth.uid() and user_id <> all (array_remove(p_but, null))
    returning user_id
  )
  select array_agg(user_id) into v_users from told;
  if v_users is not null then perform app.wake_work('assistra-pass', now() + interval '5 minutes'); end if;
  return v_users;
end $$;

create or replace function app.assistra_admins(p_workspace_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select array_agg(user_id) from public.workspace_members where workspace_id = p_workspace_id and app.role_rank(role) >= app.role_rank('admin')
$$;

create or replace function app.assistra_touch_article() returns trigger language plpgsql set search_path = '' as $$
begin
  if not app.is_quiet() then new.updated_at := now(); end if;
  return new;
end $$;

create or replace function public.assistra_settle_run(p_run_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_runs;
begin
  select * into v from public.assistra_runs where id = p_run_id and status = 'active' for update;
  if v.id is null then return; end if;
  perform app.follow_rule(v.chain_id, v.round), set_config('app.actor', format('Rule “%s”', v.name), true);
  begin
    perform app.assistra_act(v.ticket_id, v.actions, null);
    update public.assistra_runs set status = 'completed' where id = v.id;
  exception
    when sqlstate 'PT429' then
      -- This address got several letters already: a machine may be answering.
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
    when others then
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      perform app.notify(t, 'failed', app.assistra_admins(v.workspace_id), jsonb_build_object(
        'notice', format('The rule “%s” stopped', v.name), 'message', sqlerrm, 'severity', 'warning'))
      from public.assistra_tickets t where id = v.ticket_id;
  end;
  perform app.follow_rule(), set_config('app.actor', '', true);
end $$;

select app.offer('public.assistra_settle_run(uuid)', 'service_role');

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
    perform app.happened(v_ticket, case when v.is_first then 'first_response_missed' else 'resolution_missed' end, app.assistra_responsible(v_ticket),
      jsonb_build_object('notice', format('#%s waits too long', v_ticket.ticket_number), 'severity', 'warning'));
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
        perform app.notify(v_ticket, 'failed', app.assistra_responsible(v_ticket) || v.sender_id, jsonb_build_object(
          'notice', format('A scheduled answer in #%s was not sent', v_ticket.ticket_number), 'message', sqlerrm, 'severity', 'warning'));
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
    left join public.workspace_members m on m.user_id = w.user_id and m.workspace_id = w.workspace_id and m.role <> 'guest'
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

  perform app.wake_work('assistra-pass', (
    select case when min(at) is not null then greatest(min(at), now() + interval '10 seconds') end from (
      select min(first_response_due) as at from public.assistra_tickets
      where first_response_at is null and first_response_missed_at is null and paused_at is null
      union all select min(resolution_due) from public.assistra_tickets where resolution_missed_at is null and paused_at is null
      union all select min(coalesce(retry_at, scheduled_for)) from public.assistra_scheduled_messages where status = 'pending'
      union all select min(resolved_at) + interval '30 days' from public.assistra_tickets where status = 'resolved'
      union all select min(survey_due_at) from public.assistra_tickets where survey_due_at is not null
      union all select min(mail_due_at) from public.assistra_ticket_watchers where mail_due_at is not null) next));
end $$;

select app.offer('public.assistra_pass()', 'service_role');

create or replace function app.assistra_complete_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_stands constant boolean := new.status not in ('new', 'open');
  v_is_over constant boolean := new.status in ('resolved', 'closed');
  v_policy public.assistra_sla_policies;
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
    new.paused_for := new.paused_for + (now() - new.paused_at);
    new.paused_at := null;
  end if;
  new.resolved_at := case when v_is_over then coalesce(new.resolved_at, now()) end;
  new.closed_at := case when new.status = 'closed' then coalesce(new.closed_at, now()) end;
  if v_is_over then new.waiting_since := null; end if;

  if tg_op = 'INSERT' or new.priority <> old.priority or new.paused_for <> old.paused_for then
    select * into v_policy from public.assistra_sla_policies
    where workspace_id = new.workspace_id and priority = new.priority order by created_at, id limit 1;
    new.first_response_due := new.created_at + new.paused_for + v_policy.first_response_hours::float8 * interval '1 hour';
    new.resolution_due := new.created_at + new.paused_for + v_policy.resolution_hours::float8 * interval '1 hour';
  end if;

  if tg_op = 'INSERT' then return new; end if;
  if not v_is_over then
    new.survey_due_at := null;
  elsif old.status not in ('resolved', 'closed') then
    -- An hour later, for somebody may open it again.
    select now() + interval '1 hour' into new.survey_due_at
    from public.assistra_settings s join public.assistra_contacts c on c.id = new.contact_id
    where s.workspace_id = new.workspace_id and s.has_surveys and c.email is not null
      -- Only machines wrote: nobody is there to ask.
      and (new.created_by is not null or exists (
        select from public.assistra_messages where ticket_id = new.id and sender_type = 'customer' and not is_automatic))
      and not exists (select from public.assistra_csat_surveys where ticket_id = new.id);
  end if;
  return new;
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
  if tg_op = 'INSERT' or app.is_quiet() then return null; end if;

  if new.status <> old.status then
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

create or replace function app.happened(
  p_record anyelement, p_event text, p_people uuid[] default '{}', p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_records constant jsonb[] := app.records_in(p_record);
  v_workspace_id constant uuid := v_records[1] ->> 'workspace_id';
  v_actor constant text := nullif(current_setting('app.actor', true), '');
  v_actor_id constant uuid := case when v_actor is null then auth.uid() end;
  v_details constant jsonb := coalesce(p_details, '{}') - '{by,notice,notices,place,severity}'::text[];
  v_kind app.histories;
  v_present uuid[];
begin
  -- An update that left these columns as they were.
  if v_records = '{}' or v_details -> 'changes' = '{}' then return; end if;
  v_kind := app.history_kind(pg_typeof(p_record)::text);

  execute format('select array(select id from public.%I where id = any ($1))', v_kind.record_table)
  into v_present using array(select (r ->> 'id')::uuid from unnest(v_records) r);
  insert into public.history
    (workspace_id, app, scope_id, record_table, record_id, record_title, event, actor_id, actor_name, details, is_gone)
  select v_workspace_id, split_part(v_kind.app, '/', 1), (r ->> v_kind.scope_column)::uuid, v_kind.record_table, (r ->> 'id')::uuid,
    left(r ->> v_kind.title_column, 500), p_event, v_actor_id,
    coalesce(v_actor, case when v_actor_id is null then p_details ->> 'by' else app.person_label(v_actor_id) end), v_details,
    (r ->> 'id')::uuid not in (select unnest(v_present))
  from unnest(v_records) with ordinality e (r, n) order by n;
  if app.is_quiet() then return; end if;

  perform app.add_notices(v_kind, v_records, p_event, p_people, p_details);
  if v_kind.tells is not null then
    perform app.tell_webhooks_of_each(split_part(v_kind.app, '/', 1), v_workspace_id, v_kind.called || '.' || p_event, array(
      select v_details || jsonb_build_object(v_kind.called, (
        select jsonb_object_agg(name, r -> name) from unnest(array['id', v_kind.title_column] || v_kind.tells) name)
        || coalesce(v_details -> v_kind.called, '{}'))
      from unnest(v_records) r));
  end if;
  perform app.start_rules(v_kind.app, v_workspace_id, r, p_event, v_details) from unnest(v_records) r
  -- Most have none, and thousands of records may be told of at once.
  where exists (select from public.rules where workspace_id = v_workspace_id and app = v_kind.app and event = p_event and is_active);
end $$;

create or replace function app.notify(
  p_record anyelement, p_event text, p_people uuid[], p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare v_records constant jsonb[] := app.records_in(p_record);
begin
  if v_records = '{}' or app.is_quiet() then return; end if;
  perform app.add_notices(app.history_kind(pg_typeof(p_record)::text), v_records, p_event, p_people, p_details);
end $$;

create or replace function app.add_notices(p_kind app.histories, p_records jsonb[], p_event text, p_people uuid[], p_details jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_count constant int := cardinality(p_records);
  v_event constant text := replace(p_event, '_', ' ');
  v_doer constant uuid := case when coalesce(current_setting('app.actor', true), '') = '' then auth.uid() end;
begin
  if coalesce(array_remove(array_remove(p_people, null), v_doer), '{}') = '{}' then return; end if;
  insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
  select user_id, workspace_id, split_part(p_kind.app, '/', 1), p_event,
    left(case v_count
      when 1 then coalesce(p_details ->> 'notice', upper(left(p_kind.called, 1)) || substr(p_kind.called, 2) || ' ' || v_event)
      else format(coalesce(p_details ->> 'notices', '%s ' || p_kind.called || 's ' || v_event), v_count) end, 500),
    left(coalesce(p_details ->> 'message', (
      select string_agg(r ->> p_kind.title_column, ', ') from unnest(p_records[:10]) r) || case when v_count > 10 then ' …' else '' end, ''), 1000),
    coalesce(p_details ->> 'severity', 'info'),
    -- Of several records, the place before theirs.
    nullif(coalesce(p_details ->> 'place', app.fill_place(
      case v_count when 1 then p_kind.place else regexp_replace(p_kind.place, '(^|[/?])[^/?]*\{id\}.*', '') end, p_records[1])), ''),
    p_kind.record_table, array(select (r ->> 'id')::uuid from unnest(p_records[:10]) r)
  from public.workspace_members
  where workspace_id = (p_records[1] ->> 'workspace_id')::uuid and user_id = any (p_people) and user_id is distinct from v_doer and role <> 'guest';
  delete from public.notices where id in (
    select id from public.notices where created_at < now() - interval '90 days' limit 100 for update skip locked);
end $$;

create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_stage public.dealwright_stages;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
  elsif not app.is_quiet() then
    new.created_at := old.created_at;
    new.stage_entered_at := old.stage_entered_at;
    new.closed_stage_id := old.closed_stage_id;
    if old.outcome = 'open' and new.outcome = 'open' and new.stage_id <> old.stage_id then new.stage_entered_at := now(); end if;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- Back to where it was closed, unless somebody chose another stage. The time between doesn't count.
    if new.stage_id = old.stage_id and exists (
      select from public.dealwright_stages where id = old.closed_stage_id and pipeline_id = new.pipeline_id)
    then
      new.stage_id := old.closed_stage_id;
    end if;
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.closed_stage_id := null;
  elsif v_was = 'open' and new.outcome <> 'open' then
    -- An import brings the stage in which it was closed there.
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
  end if;

  if tg_op = 'INSERT' or new.stage_id <> old.stage_id or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where id = new.stage_id and workspace_id = new.workspace_id;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;

  if new.outcome <> v_was then
    if new.outcome = 'open' then
      new.closed_at := null;
      new.outcome_reason := null;
    else
      new.closed_at := coalesce(new.closed_at, now());
      if not (tg_op = 'INSERT' and new.is_imported) then
        new.probability := case new.outcome when 'won' then 100 else 0 end;
        if new.outcome = 'won' then
          select id into new.stage_id from public.dealwright_stages where pipeline_id = new.pipeline_id order by position desc, id desc limit 1;
        end if;
      end if;
    end if;
  end if;
  new.outcome_when_deleted := case when new.deleted_at is null or tg_op = 'INSERT' then null
    when old.deleted_at is null then old.outcome else old.outcome_when_deleted end;
  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  elsif new.outcome <> v_was or new.currency <> old.currency or new.closed_at is distinct from old.closed_at then
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    new.closed_rate := app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, app.dealwright_day(new.workspace_id, new.closed_at));
  else
    new.closed_currency := old.closed_currency;
    new.closed_rate := old.closed_rate;
  end if;
  return new;
end $$;

create or replace function app.dealwright_follow_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_back constant boolean := tg_op = 'UPDATE' and old.deleted_at is not null and new.deleted_at is null;
  -- What happened to a deleted deal was told to nobody, and is news when it comes back.
  v_was constant text := case when v_is_back then coalesce(old.outcome_when_deleted, old.outcome) when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_owner constant uuid := case when tg_op = 'UPDATE' then old.owner_id end;
  v_has_moved constant boolean := tg_op = 'UPDATE' and new.stage_id <> old.stage_id;
  v_stage text;
begin
  if app.is_quiet() or new.merged_into is not null then return null; end if;
  -- Also of a deleted deal, which may come back.
  if v_has_moved then
    select name into v_stage from public.dealwright_stages where id = new.stage_id;
    insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, stage_id, created_by)
    values (new.workspace_id, new.id, 'stage_change', 'Moved to ' || v_stage, now(), new.stage_id, auth.uid());
  end if;
  if v_is_back then
    -- What a reset hid together with it.
    update public.dealwright_activities set deleted_at = null where deal_id = new.id and workspace_id = new.workspace_id and deleted_at = old.deleted_at;
    update public.dealwright_contacts set deleted_at = null
    where id = new.contact_id and workspace_id = new.workspace_id and deleted_at = old.deleted_at and merged_into is null;
  end if;
  -- A deleted deal's mails and rules end when the next of them is due, so that "Undo" brings them back as well.
  if new.deleted_at is not null or tg_op = 'INSERT' and new.is_imported then return null; end if;

  -- Reopened, or lost after all: nobody is thanked for an order that was taken back.
  if new.outcome <> v_was then
    update public.dealwright_runs set status = 'ended' where deal_id = new.id and status = 'active' and outcome = v_was and outcome <> 'open';
  end if;
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
    perform app.dealwright_start_rules(new, 'deal_created');
  elsif v_has_moved then
    perform app.happened(new, 'stage_changed', '{}', jsonb_build_object('stage', v_stage));
    perform app.dealwright_start_rules(new, 'stage_changed');
  end if;
  if new.outcome <> v_was and new.outcome <> 'open' then
    perform app.dealwright_end_runs(new.id, 'sequence');
    perform app.happened(new, new.outcome, '{}',
      jsonb_build_object('outcome', new.outcome, 'deal', jsonb_build_object('reason', new.outcome_reason)));
    perform app.dealwright_start_rules(new, 'deal_' || new.outcome);
  elsif new.outcome = 'open' and (tg_op = 'INSERT' or v_has_moved) then
    perform app.dealwright_start_triggers(new);
  end if;
  -- Whoever adds a deal has it, if nobody else does.
  if new.owner_id is distinct from v_owner and (tg_op = 'UPDATE' or new.owner_id is distinct from auth.uid()) then
    perform app.happened(new, 'assigned', app.dealwright_listeners(new.workspace_id, 'assigned', new.owner_id), jsonb_build_object(
      'from', app.person_label(v_owner), 'to', app.person_label(new.owner_id), 'notice', 'A deal is yours now'));
  end if;
  return null;
end $$;

create or replace function app.dealwright_listeners(p_workspace_id uuid, p_event text, variadic p_people uuid[]) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(person), '{}') from unnest(p_people) person where not exists (
    select from public.dealwright_notification_prefs
    where user_id = person and workspace_id = p_workspace_id and p_event = any (muted))
$$;

create or replace function app.dealwright_notify(
  p_deal_id uuid, p_event text, p_person uuid, p_title text, p_message text default null
) returns void language sql security definer set search_path = '' as $$
  select app.notify(d, p_event, app.dealwright_listeners(d.workspace_id, p_event, p_person), jsonb_build_object(
    'notice', p_title, 'message', p_message, 'severity', case p_event when 'failed' then 'warning' end))
  from public.dealwright_deals d where id = p_deal_id
$$;

create or replace function app.dealwright_tell_mentioned() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_notify(new.deal_id, 'mention', person, 'You were mentioned', left(new.content, 200))
  from unnest(app.people_named(new.workspace_id, new.content)) person;
  return null;
end $$;

create or replace function public.dealwright_step_pipedrive(p_workspace_id uuid, p_stood_at text, p_kind text, p_rows jsonb, p_next jsonb) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_import public.dealwright_pipedrive;
  v_counts jsonb := '{}';
  v_stats jsonb;
  v_noun constant text := case p_kind when 'activity' then 'activities' else p_kind || 's' end;
begin
  select * into v_import from public.dealwright_pipedrive where workspace_id = p_workspace_id for update;
  if v_import.step is null or v_import.step || ' ' || v_import.place <> p_stood_at then return false; end if;
  v_stats := v_import.sync_stats;
  if p_kind is not null then
    perform set_config('app.is_quiet', 'on', true);
    v_counts := app.dealwright_take(p_workspace_id, 'pipedrive', p_kind, p_rows);
    perform set_config('app.is_quiet', '', true);
    v_stats := v_stats || jsonb_build_object(
      v_noun || '_processed', coalesce((v_stats ->> (v_noun || '_processed'))::int, 0) + jsonb_array_length(p_rows),
      v_noun || '_created', coalesce((v_stats ->> (v_noun || '_created'))::int, 0) + (v_counts ->> 'created')::int,
      v_noun || '_updated', coalesce((v_stats ->> (v_noun || '_updated'))::int, 0) + (v_counts ->> 'updated')::int,
      'errors', coalesce((v_stats ->> 'errors')::int, 0) + (v_counts ->> 'errors')::int);
    if p_kind = 'stage' then v_stats := v_stats || jsonb_build_object('stages_imported', v_stats -> 'stages_processed'); end if;
  end if;
  update public.dealwright_pipedrive set step = p_next ->> 'step', place = coalesce(p_next ->> 'place', ''),
    sync_stats = v_stats || coalesce(p_next -> 'stats', '{}'), error = null,
    finished_at = case when p_next ->> 'step' is null then now() end
  where workspace_id = p_workspace_id;
  update public.dealwright_integration_connections set last_sync_at = now(), error_message = null,
    status = case when p_next ->> 'step' is null then 'connected' else 'syncing' end
  where workspace_id = p_workspace_id and provider = 'pipedrive';
  if p_next ->> 'step' is null then
    perform app.notify(c, 'import', app.dealwright_listeners(p_workspace_id, 'import', v_import.started_by), jsonb_build_object(
      'notice', 'The import from Pipedrive is done', 'message',
      format('%s deals and %s contacts are new', coalesce(v_stats ->> 'deals_created', '0'), coalesce(v_stats ->> 'contacts_created', '0'))))
    from public.dealwright_integration_connections c where workspace_id = p_workspace_id and provider = 'pipedrive';
  end if;
  return true;
end $$;

select app.offer('public.dealwright_step_pipedrive(uuid,text,text,jsonb,jsonb)', 'service_role');

create or replace function app.dealwright_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_send public.dealwright_email_sends;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e ->> 'error' as error,
      case when e ->> 'event' = 'opened' then 'open' when e ->> 'event' = 'clicked' then 'click' when e ->> 'event' = 'replied' then 'reply'
        when e ->> 'event' = 'bounced' or e ->> 'event' = 'failed' and e ? 'bounce' then 'bounce'
        when e ->> 'event' in ('left', 'complained') then 'unsubscribe' end as type,
      jsonb_strip_nulls(jsonb_build_object('url', e ->> 'url')) as metadata
    from jsonb_array_elements(p_events) e
  loop
    update public.dealwright_email_sends set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.type when 'open' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.type when 'click' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.type when 'reply' then coalesce(replies, 0) + 1 else replies end,
      last_open_at = case v.type when 'open' then greatest(last_open_at, v.at) else last_open_at end
    where id = v.id returning * into v_send;
    continue when v_send.id is null;
    if v.type is not null then
      insert into public.dealwright_email_events (workspace_id, email_send_id, sent_by, event_type, metadata, created_at)
      values (v_send.workspace_id, v_send.id, v_send.sent_by, v.type, v.metadata, v.at);
    end if;
    if v.type in ('reply', 'bounce', 'unsubscribe') then perform app.dealwright_end_runs(v_send.deal_id, 'sequence'); end if;
    if v.type in ('reply', 'bounce') or v.event in ('failed', 'uncertain', 'dropped') then
      perform app.dealwright_notify(v_send.deal_id, case v.type when 'reply' then 'reply' else 'failed' end, v_send.sent_by,
        case v.type when 'reply' then 'Email reply received' else 'An e-mail did not arrive' end,
        format('%s: %s', v_send.to_email, v_send.subject));
    end if;
    perform app.dealwright_count_engagement(v_send.deal_id);
  end loop;
end $$;

create or replace function public.dealwright_daily(p_workspace_id uuid, p_since date default null) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_remind(p_workspace_id, coalesce(p_since, app.dealwright_day(p_workspace_id) - 1));
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_activities where workspace_id = p_workspace_id and deleted_at is not null and updated_at < now() - interval '30 days';
  delete from public.dealwright_api_logs where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and m.role <> 'guest' and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;

select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

create or replace function public.dealwright_answer_share(p_share_id uuid, p_name text, p_approves boolean, p_reason text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_share public.dealwright_deal_shares;
begin
  update public.dealwright_deal_shares set
    approved_at = case when p_approves then now() end, approved_by = case when p_approves then left(trim(p_name), 200) end,
    rejected_at = case when not p_approves then now() end,
    rejected_reason = case when not p_approves then nullif(left(trim(p_reason), 2000), '') end
  where id = p_share_id and status = 'active' and coalesce(expires_at > now(), true) and settings -> 'requireApproval' = 'true'
    and approved_at is null and rejected_at is null
  returning * into v_share;
  if v_share.id is null then return null; end if;
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (v_share.workspace_id, v_share.deal_id, 'note', case when p_approves then 'Proposal accepted' else 'Proposal declined' end,
    concat_ws(': ', left(trim(p_name), 200), nullif(left(trim(p_reason), 2000), '')), now(), null);
  perform app.dealwright_notify(v_share.deal_id, 'proposal', v_share.created_by,
    case when p_approves then 'Your proposal was accepted' else 'Your proposal was declined' end, v_share.title);
  return app.dealwright_shown(v_share);
end $$;

select app.offer('public.dealwright_answer_share(uuid,text,boolean,text)', 'service_role');

create or replace function public.dealwright_settle_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.dealwright_runs;
  v_deal public.dealwright_deals;
  v_value constant text := p_act ->> 'value';
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
begin
  select * into v_run from public.dealwright_runs
  where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_deal from public.dealwright_deals where id = v_run.deal_id for update;
  if v_deal.deleted_at is not null then
    update public.dealwright_runs set status = 'ended' where id = p_run_id;
    return;
  end if;
  perform app.follow_rule(v_run.chain_id, v_run.round, v_run.name);
  begin
    case p_act ->> 'type'
      when 'change_label' then
        update public.dealwright_deals set labels = array_remove(labels, v_value) || v_value where id = v_deal.id and v_value <> '';
      when 'change_priority' then
        update public.dealwright_deals set priority = v_value where id = v_deal.id;
      when 'move_to_stage' then
        update public.dealwright_deals set stage_id = v_value::uuid where id = v_deal.id and stage_id <> v_value::uuid;
      when 'log_activity' then
        insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, created_by)
        values (v_deal.workspace_id, v_deal.id, 'note', v_value, now(), null);
      when 'send_notification' then
        perform app.dealwright_notify(v_deal.id, 'rule', app.first_here(v_deal.workspace_id, v_deal.owner_id, v_run.author_id), v_value);
      when 'send_email' then
        perform app.dealwright_write_mail(v_deal, v_run.author_id, v_deal.contact_email, p_act -> 'mail', v_run.name);
      else null;
    end case;
  exception
    when sqlstate 'PT429' then
      -- Too many letters for now: this step is done later.
      p_move := jsonb_build_object('next', coalesce(p_act ->> 'step', v_run.step), 'state', 'paused');
      v_due := now() + interval '1 hour';
    when others then
      v_error := sqlerrm;
  end;
  perform app.follow_rule();

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    -- Its author may have left, or never been known.
    perform app.dealwright_notify(v_deal.id, 'failed', app.first_here(v_deal.workspace_id, v_run.author_id, v_deal.owner_id),
      format('“%s” stopped', v_run.name), v_error);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');

create or replace function app.dealwright_remind(p_workspace_id uuid, p_since date) returns void
language sql security definer set search_path = '' as $$
  with today as (
    select app.dealwright_day(p_workspace_id) as day
  ), reminder as (
    -- Whole days of a sensible number: one that can't be read would end every later day's work.
    select r ->> 'type' as type, coalesce(substring(r ->> 'inactivityDays' from '^\d{1,4}')::int, 7) as quiet_days,
      coalesce(substring(r ->> 'closeDateDays' from '^\d{1,4}')::int, 0) * case r ->> 'closeDateDirection' when 'after' then 1 else -1 end as shift,
      coalesce(nullif(r ->> 'notificationMessage', ''), r ->> 'name', 'Look at this deal') as message
    from jsonb_array_elements(coalesce(
      (select app.list(value) from public.dealwright_settings where workspace_id = p_workspace_id and key = 'smartReminders'),
      app.setting_defaults() #> '{dealwright,smartReminders}')) r
    where r -> 'enabled' = 'true' and r ->> 'type' in ('inactivity', 'close_date')
  ), deal as (
    select d.*, app.dealwright_day(p_workspace_id, greatest(d.created_at, (
      select max(coalesce(a.completed_at, a.scheduled_at)) from public.dealwright_activities a
      where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type <> 'stage_change' and a.deleted_at is null))) as last_day
    from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.outcome = 'open' and d.deleted_at is null and d.owner_id is not null
  )
  select app.dealwright_notify(deal.id, 'reminder', deal.owner_id, reminder.message)
  from deal cross join reminder cross join today
  where case reminder.type when 'inactivity' then deal.last_day + reminder.quiet_days else deal.expected_close_date + reminder.shift end
    between p_since + 1 and today.day
$$;

create or replace function app.dealwright_note_closed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.is_quiet() then return null; end if;
  perform app.dealwright_note(workspace_id, 'added', 'closed deal', case count(*) when 1 then min(id::text) end,
    case count(*) when 1 then min(title) end, case when count(*) > 1 then jsonb_build_object('count', count(*)) else '{}' end)
  from added where outcome <> 'open' group by workspace_id;
  return null;
end $$;

create or replace function public.workstep_start_timer(p_task_id uuid) returns public.workstep_timers
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_timer public.workstep_timers;
begin
  select * into v_task from public.workstep_tasks where id = p_task_id and deleted_at is null;
  perform app.workstep_require(v_task.workspace_id, 'editor');
  insert into public.workstep_timers (user_id, workspace_id, task_id, started_at)
  values (auth.uid(), v_task.workspace_id, p_task_id, clock_timestamp()) on conflict do nothing returning * into v_timer;
  if v_timer.user_id is null then raise exception 'Stop the current timer first' using errcode = 'PT409'; end if;
  perform app.happened(v_task, 'timer_started');
  return v_timer;
end $$;

select app.offer('public.workstep_start_timer(uuid)', 'authenticated');

create or replace function app.workstep_follow_section() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    -- Its tasks stay, without a section.
    update public.workstep_tasks set section_id = null where section_id = old.id and project_id = old.project_id;
  elsif not app.is_quiet() then
    perform app.happened(new, 'section_created');
  end if;
  return null;
end $$;

create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := app.workstep_today(p_workspace_id);
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  perform app.workstep_end_timer(r.user_id, r.workspace_id)
  from public.workstep_timers r join public.workstep_tasks t on t.id = r.task_id
  where t.workspace_id = p_workspace_id and t.deleted_at < now() - interval '1 day';
  delete from public.workstep_tasks where workspace_id = p_workspace_id and deleted_at < now() - interval '1 day';

  perform app.notify(tasks, 'due', array[assignee_id], jsonb_build_object(
    'notice', case today when 0 then '1 task is overdue' else '1 task is due today' end,
    'notices', case when today = 0 then late || ' tasks are overdue' when today = 1 then '1 task is due today' else today || ' tasks are due today' end,
    'place', case when today + late > 1 then 'my-tasks' end))
  from (
    select t.assignee_id, count(*) filter (where t.due_date = v_today) as today, count(*) filter (where t.due_date < v_today) as late,
      array_agg(t order by t.due_date desc, t.id) as tasks
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
    where t.workspace_id = p_workspace_id and not t.is_completed and t.deleted_at is null and t.due_date <= v_today and t.assignee_id is not null
    group by t.assignee_id
  ) due;

  perform app.workstep_start_rule(a, t)
  from public.workstep_automations a join public.workstep_projects p on p.id = a.project_id and p.status = 'active'
  join public.workstep_tasks t on t.project_id = a.project_id and not t.is_completed and t.deleted_at is null
    and t.due_date = v_today + coalesce(app.workstep_days(a.trigger_config ->> 'days_before'), 1)
  where a.workspace_id = p_workspace_id and a.trigger_type = 'due_date_approaching' and a.is_active;
end $$;

select app.offer('public.workstep_morning(uuid)', 'service_role');

create or replace function app.workstep_start_rule(p_rule public.workstep_automations, p_task public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_round constant int := app.rule_round();
begin
  if v_round is null or app.is_quiet() then return; end if;
  insert into public.workstep_automation_logs (workspace_id, project_id, automation_id, task_id, task_title, round, chain_id)
  values (p_rule.workspace_id, p_rule.project_id, p_rule.id, p_task.id, p_task.title, v_round, app.rule_chain())
  on conflict (chain_id, automation_id, task_id) do nothing returning id into v_id;
  if v_id is not null then
    perform public.schedule_work('workstep-rule', jsonb_build_object('run_id', v_id, 'lane', p_task.id), now(), null);
  end if;
end $$;

create or replace function public.workstep_settle_rule(p_run_id uuid, p_stood_at text, p_acts boolean, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.workstep_automation_logs;
  v_rule public.workstep_automations;
  v_task public.workstep_tasks;
  v_config jsonb;
  v_error text := p_move ->> 'error';
  v_responsible uuid;
  v_failed jsonb;
begin
  select * into v_run from public.workstep_automation_logs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_rule from public.workstep_automations where id = v_run.automation_id;
  v_config := v_rule.action_config;
  select * into v_task from public.workstep_tasks where id = v_run.task_id and deleted_at is null;
  perform app.follow_rule(v_run.chain_id, v_run.round, v_rule.name);
  if p_acts then
    begin
      if v_task.id is null then raise exception 'The task is no longer there.'; end if;
      case v_rule.action_type
        when 'set_status' then
          update public.workstep_tasks set status = coalesce(v_config ->> 'status', status) where id = v_task.id;
        when 'set_priority' then
          update public.workstep_tasks set priority = coalesce(v_config ->> 'priority', priority) where id = v_task.id;
        when 'set_assignee' then
          if nullif(v_config ->> 'assignee_id', '') is null then raise exception 'The rule doesn’t say who gets the task.'; end if;
          update public.workstep_tasks set assignee_id = (v_config ->> 'assignee_id')::uuid where id = v_task.id;
        when 'move_to_section' then
          if not exists (select from public.workstep_sections where id::text = v_config ->> 'section_id' and project_id = v_task.project_id) then
            raise exception 'The rule’s section is no longer there.';
          end if;
          update public.workstep_tasks set section_id = (v_config ->> 'section_id')::uuid, position = coalesce((
            select max(position) + 1000 from public.workstep_tasks
            where coalesce(parent_task_id, section_id, project_id)::text = v_config ->> 'section_id'), 1000)
          where id = v_task.id and section_id::text is distinct from v_config ->> 'section_id';
        when 'add_label' then
          insert into public.workstep_task_labels (task_id, label_id, workspace_id)
          select v_task.id, id, workspace_id from public.workstep_labels where id::text = v_config ->> 'label_id' and workspace_id = v_task.workspace_id
          on conflict do nothing;
        when 'add_comment' then
          insert into public.workstep_comments (workspace_id, task_id, user_id, rule_name, content)
          values (v_task.workspace_id, v_task.id, null, v_rule.name, v_config ->> 'content');
        when 'mark_complete' then
          if v_config ->> 'target' = 'parent' then
            update public.workstep_tasks t set status = 'done' where id = v_task.parent_task_id and not is_completed and not exists (
              select from public.workstep_tasks s where s.parent_task_id = t.id and not s.is_completed and s.deleted_at is null);
          else
            update public.workstep_tasks set status = 'done' where id = v_task.id and not is_completed;
          end if;
        when 'set_due_date' then
          update public.workstep_tasks set due_date = app.workstep_today(workspace_id) + coalesce(app.workstep_days(v_config ->> 'days'), 0)
          where id = v_task.id;
      end case;
    exception when others then
      v_error := sqlerrm;
    end;
  end if;
  perform app.follow_rule();

  update public.workstep_automation_logs set
    step = p_move ->> 'next', message = v_error, executed_at = now(), due_at = coalesce((p_move ->> 'due_at')::timestamptz, now()),
    status = case when v_error is not null then 'failed' when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id;
  v_responsible := app.first_here(v_rule.workspace_id, v_rule.created_by);
  v_failed := jsonb_build_object('notice', format('“%s” failed', v_rule.name), 'message', v_error, 'severity', 'warning');
  if v_error is not null and not exists (
    select from public.notices where user_id = v_responsible and event = 'failed' and not is_read and title = v_failed ->> 'notice')
  then
    if v_task.id is null then perform app.notify(v_rule, 'failed', array[v_responsible], v_failed);
    else perform app.notify(v_task, 'failed', array[v_responsible], v_failed); end if;
  end if;
end $$;

select app.offer('public.workstep_settle_rule(uuid,text,boolean,jsonb)', 'service_role');

create or replace function app.workstep_follow_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_named constant uuid[] := app.people_named(new.workspace_id, new.content);
begin
  select * into v_task from public.workstep_tasks where id = new.task_id;
  perform app.happened(v_task, 'comment_added', '{}', jsonb_build_object('message', left(new.content, 500)));
  perform app.notify(v_task, 'mention', v_named, jsonb_build_object('notice', 'You were mentioned', 'message', left(new.content, 200)));
  perform app.notify(v_task, 'comment', array(
      select user_id from public.workstep_task_watchers where task_id = new.task_id union select v_task.assignee_id except select unnest(v_named)),
    jsonb_build_object('notice', 'New comment: ' || left(v_task.title, 200), 'message', left(new.content, 200)));
  perform app.workstep_tell(v_task, 'comment.added', jsonb_build_object('comment', jsonb_build_object('id', new.id, 'content', new.content)));
  perform app.workstep_start_rules(v_task, 'comment_added');
  return null;
end $$;

create or replace function app.workstep_follow_new_task() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.label_ids <> '{}' then
    insert into public.workstep_task_labels (task_id, label_id, workspace_id)
    select new.id, id, new.workspace_id from public.workstep_labels where id = any (new.label_ids) and workspace_id = new.workspace_id
    on conflict do nothing;
  end if;
  if app.is_quiet() then return null; end if;
  perform app.workstep_tell(new, 'task.created');
  perform app.workstep_start_rules(new, 'task_created');
  return null;
end $$;

create or replace function app.workstep_follow_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed text[];
  v_is_done constant boolean := new.is_completed and not old.is_completed;
begin
  if (new.deleted_at is null) <> (old.deleted_at is null) then
    update public.workstep_tasks set deleted_at = new.deleted_at
    where parent_task_id = new.id and deleted_at is not distinct from old.deleted_at;
    if new.deleted_at is not null then perform app.workstep_tell(new, 'task.deleted'); end if;
    return null;
  end if;

  v_changed := array(
    select f from unnest('{title,status,priority,assignee_id,section_id,due_date,start_date,estimated_hours,is_completed,description}'::text[]) f
    where v_old -> f is distinct from v_new -> f);
  if v_changed = '{}' or app.is_quiet() then return null; end if;

  perform app.workstep_tell(new, 'task.updated', jsonb_build_object('changed', to_jsonb(v_changed)));
  if v_is_done then perform app.workstep_tell(new, 'task.completed'); end if;
  if new.status <> old.status then
    perform app.workstep_tell(new, 'status.changed', jsonb_build_object('from', old.status));
    perform app.workstep_start_rules(new, 'status_changed', old.status, new.status);
  end if;
  if v_is_done then perform app.workstep_start_rules(new, 'task_completed'); end if;
  if new.priority <> old.priority then perform app.workstep_start_rules(new, 'priority_changed', old.priority, new.priority); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.workstep_start_rules(new, 'assignee_changed', old.assignee_id::text, new.assignee_id::text);
  end if;
  if new.section_id is distinct from old.section_id and new.section_id is not null then
    perform app.workstep_start_rules(new, 'task_moved_to_section', old.section_id::text, new.section_id::text);
  end if;
  return null;
end $$;

create or replace function app.workstep_note(p_ids uuid[], p_field text, p_was jsonb, p_now jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_change constant jsonb := case p_field
    when 'description' then '{}'
    when 'section_id' then jsonb_build_object('from', (select name from public.workstep_sections where id::text = p_was #>> '{}'),
      'to', (select name from public.workstep_sections where id::text = p_now #>> '{}'))
    else jsonb_build_object('from', app.told_value(p_was), 'to', app.told_value(p_now)) end;
begin
  if p_field = 'is_deleted' then
    if p_now = 'true' then
      perform app.happened(array_agg(t order by position, id), 'task_deleted') from public.workstep_tasks t where id = any (p_ids) group by workspace_id;
    end if;
    return;
  end if;
  perform app.happened(array_agg(t order by position, id),
    case when p_field = 'status' and p_now = '"done"' then 'task_completed' when p_field = 'assignee_id' then 'assignee_changed'
      when p_field in ('status', 'priority') then p_field || '_changed' else 'task_updated' end,
    '{}', jsonb_build_object('changes', jsonb_build_object(p_field, v_change)))
  from public.workstep_tasks t
  -- Whoever goes on writing in the description saves it at each pause.
  where id = any (p_ids) and not (p_field = 'description' and exists (
    select from public.history h where h.record_id = t.id and details #> '{changes,description}' is not null
      and actor_id = auth.uid() and h.created_at > now() - interval '10 minutes'))
  group by workspace_id;
end $$;

create or replace function app.workstep_tell_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_yours constant jsonb := '{"notice": "A task is yours now", "notices": "%s tasks are yours now"}';
begin
  if tg_op = 'UPDATE' then
    perform app.workstep_note(ids, field, was, is_now)
    from (
      select field, was -> field as was, is_now -> field as is_now, array_agg(id) as ids
      from (
        select id, (array_agg(facts order by n))[1] as was, (array_agg(facts order by n))[2] as is_now
        from (
          select n, id, case when deleted_at is not null then jsonb_build_object('is_deleted', parent_task_id is null) else jsonb_build_object(
            'title', title, 'status', status, 'priority', priority, 'assignee_id', assignee_id, 'section_id', section_id, 'due_date', due_date,
            'start_date', start_date, 'estimated_hours', estimated_hours, 'description', md5(description)) end as facts
          from (select 1 as n, * from former union all select 2, * from changed) both_times
        ) r group by id
      ) task cross join jsonb_object_keys(is_now) field
      where not was ? 'is_deleted' and was -> field is distinct from is_now -> field
      group by 1, 2, 3
    ) told;
  end if;
  if app.is_quiet() then return null; end if;
  if tg_op = 'INSERT' then
    perform app.happened(array_agg(c::public.workstep_tasks order by position, id), 'task_created')
    from changed c where parent_task_id is null group by workspace_id;
    perform app.notify(array_agg(c::public.workstep_tasks order by position, id), 'assigned', array[assignee_id], v_yours)
    from changed c where assignee_id is not null group by assignee_id, workspace_id, project_id;
    return null;
  end if;
  -- Never joined with what was there before: a plan that was made for one task would take long for a thousand.
  perform app.notify(array_agg(c::public.workstep_tasks order by position, id), 'assigned', array[assignee_id], v_yours)
  from changed c
  where deleted_at is null and assignee_id is not null
    and (id, assignee_id) not in (select id, assignee_id from former where assignee_id is not null)
  group by assignee_id, workspace_id, project_id;
  perform app.notify(array_agg(task order by c.position, c.id), 'watched', array[w.user_id],
    jsonb_build_object('notice', 'A task that you watch ' || one, 'notices', '%s tasks that you watch ' || many))
  from (
    select c::public.workstep_tasks as task, id, position, workspace_id, project_id, status = 'done' as is_done,
      (id, status) not in (select id, status from former) as is_moved
    from changed c
    where deleted_at is null and id in (select id from former where deleted_at is null)
      and (id, status, coalesce(due_date, 'infinity')) not in (select id, status, coalesce(due_date, 'infinity') from former)
  ) c
  join public.workstep_task_watchers w on w.task_id = c.id
  cross join lateral (
    select case when not is_moved then 'has another due date' when is_done then 'is done' else 'moved on' end as one,
      case when not is_moved then 'have another due date' when is_done then 'are done' else 'moved on' end as many) said
  group by w.user_id, c.workspace_id, project_id, one, many;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.keep_history('public.assistra_tickets', 'assistra', 'ticket', 'subject', 'tickets/{id}'),
  app.keep_history('public.assistra_mailboxes', 'assistra', 'mailbox', 'address', 'setup');

-- What was noted and told until now.
insert into public.history (workspace_id, app, record_table, record_id, record_title, event, actor_id, actor_name, details, created_at)
select a.workspace_id, 'assistra', 'assistra_tickets', a.ticket_id, t.subject, a.activity_type, a.actor_id, a.actor_name,
  jsonb_strip_nulls(jsonb_build_object('from', a.old_value, 'to', a.new_value)), a.created_at
from public.assistra_ticket_activity a join public.assistra_tickets t on t.id = a.ticket_id order by a.created_at, a.id;
drop table public.assistra_ticket_activity;

insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids, is_read, created_at)
select user_id, workspace_id, 'assistra', type, title, coalesce(body, ''), case when type in ('failed', 'deadline_missed') then 'warning' else 'info' end,
  'tickets/' || link, 'assistra_tickets', array_remove(array[app.as_id(link)], null), is_read, created_at
from public.assistra_notifications;
drop table public.assistra_notifications;

select app.keep_history('public.workstep_tasks', 'workstep', 'task', 'title', 'project/{project_id}?task={id}', 'project_id', p_remains => 'viewer'),
  app.keep_history('public.workstep_sections', 'workstep', 'section', 'name', 'project/{project_id}', 'project_id', p_remains => 'viewer'),
  app.keep_history('public.workstep_automations', 'workstep', 'rule', 'name', 'project/{project_id}/automations', 'project_id');

-- What was noted and told until now. Of tasks that are gone, and of sections, nobody knows the ids any more.
insert into public.history
  (workspace_id, app, scope_id, record_table, record_id, record_title, event, actor_id, actor_name, details, is_gone, created_at)
select workspace_id, 'workstep', project_id, case action when 'section_created' then 'workstep_sections' else 'workstep_tasks' end,
  coalesce(task_id, gen_random_uuid()), case action when 'section_created' then new_value else metadata ->> 'task_title' end, action,
  user_id, metadata ->> 'user_name', case
    when action = 'comment_added' then jsonb_build_object('message', new_value)
    when action = 'task_completed' then jsonb_build_object('changes', jsonb_build_object('status', jsonb_build_object('from', (
      -- Noted in the same moment.
      select min(old_value) from public.workstep_task_history h where h.task_id = a.task_id and h.changed_at = a.created_at and field = 'status'),
      'to', 'done')))
    when field_changed = 'description' then '{"changes": {"description": {}}}'
    when field_changed is not null then jsonb_build_object('changes', jsonb_build_object(
      case field_changed when 'assignee' then 'assignee_id' else field_changed end, jsonb_build_object('from', old_value, 'to', new_value)))
    else '{}' end,
  task_id is null, created_at
from public.workstep_activity_log a order by created_at, id;
drop table public.workstep_activity_log, public.workstep_task_history;

insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids, is_read, created_at)
select user_id, workspace_id, 'workstep', type, title, message, case type when 'failed' then 'warning' else 'info' end,
  case when project_id is null then 'my-tasks' else 'project/' || project_id || case when task_id is not null then '?task=' || task_id
    when type = 'failed' then '/automations' else '' end end,
  'workstep_tasks', array_remove(array[task_id], null), is_read, created_at
from public.workstep_notifications where not is_dismissed;
drop table public.workstep_notifications;

-- Moves stay activities of their deal as well, since figures count them.
select app.keep_history('public.dealwright_deals', 'dealwright', 'deal', 'title', '?deal={id}', p_tells => '{value,currency}'),
  app.keep_history('public.dealwright_integration_connections', 'dealwright', 'connection', 'provider', 'integrations');

insert into public.notices
  (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids, is_read, snoozed_until, created_at)
select user_id, workspace_id, 'dealwright', type, title, message, case type when 'failed' then 'warning' else 'info' end,
  '?deal=' || deal_id, 'dealwright_deals', array_remove(array[deal_id], null), is_read, snoozed_until, created_at
from public.dealwright_notifications;
drop table public.dealwright_notifications;
