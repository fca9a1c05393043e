-- Some programs give all their mails one id: what each says tells them apart.
alter table public.assistra_messages add column mail_digest text;
drop index public.assistra_messages_workspace_id_mail_id_idx;
create unique index on public.assistra_messages (workspace_id, mail_id, mail_digest) where mail_id is not null;

-- Whose answer was not sent in the end takes its text back, too.
drop policy only_withdraw on public.assistra_scheduled_messages;
create policy only_withdraw on public.assistra_scheduled_messages as restrictive for update to authenticated
  using (status in ('pending', 'failed')) with check (status = 'cancelled');
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.assistra_tell_watchers(assistra_tickets,text,text,uuid);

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
          format(case v.event when 'uncertain' then 'An answer in #%s may not have arrived' else 'An answer in #%s did not arrive' end, v_ticket.ticket_number),
          v.e ->> 'error');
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
  insert into public.assistra_messages (workspace_id, ticket_id, body, earlier, sender_type, sender_name, sender_email, is_automatic, mail_id, mail_digest)
  values (p_ticket.workspace_id, p_ticket.id, left(coalesce(nullif(trim(p_mail ->> 'text', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_mail ->> 'earlier', ''), 100000), 'customer',
    left(coalesce(nullif(p_mail ->> 'name', ''), case when lower(p_mail ->> 'email') is distinct from lower(v_contact.email) then p_mail ->> 'email' end, v_contact.name), 300),
    left(coalesce(p_mail ->> 'email', v_contact.email), 320),
    coalesce((p_mail ->> 'is_automatic')::boolean, false), left(nullif(p_mail ->> 'mail_id', ''), 500), p_mail ->> 'digest')
  on conflict (workspace_id, mail_id, mail_digest) where mail_id is not null do nothing returning id into v_id;
  insert into public.assistra_attachments (workspace_id, message_id, file_name, file_size, file_key)
  select p_ticket.workspace_id, v_id, left(f ->> 'name', 500), (f ->> 'size')::bigint, f ->> 'key'
  from jsonb_array_elements(app.list(p_mail -> 'files')) f where v_id is not null;
end $$;

create or replace function public.assistra_take_mail(p_mailbox_id uuid, p_validity text, p_uid bigint, p_mail jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mailbox public.assistra_mailboxes;
  v_ticket public.assistra_tickets;
begin
  select * into v_mailbox from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_mailbox.id is null or v_mailbox.validity = p_validity and v_mailbox.last_uid >= p_uid then return; end if;
  update public.assistra_mailboxes set validity = p_validity, last_uid = p_uid where id = p_mailbox_id;
  if p_mail is null or exists (
    select from public.assistra_messages
    where workspace_id = v_mailbox.workspace_id and mail_id = p_mail ->> 'mail_id' and mail_digest is not distinct from p_mail ->> 'digest') then return; end if;
  select * into v_ticket from public.assistra_tickets
  where id = app.assistra_ticket_of(app.as_id(p_mail ->> 'letter_id')) and workspace_id = v_mailbox.workspace_id;
  if v_ticket.id is null then
    v_ticket := app.assistra_open_ticket(v_mailbox.workspace_id, jsonb_build_object(
      'subject', p_mail -> 'subject', 'description', p_mail -> 'text', 'channel', 'email', 'is_automatic', p_mail -> 'is_automatic',
      'contact', jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name')));
  end if;
  perform app.assistra_receive(v_ticket, p_mail);
end $$;

select app.offer('public.assistra_take_mail(uuid,text,bigint,jsonb)', 'service_role');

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
    perform app.assistra_log(v_ticket, 'note');
    v_asked := app.people_named(new.workspace_id, new.body);
    perform app.assistra_tell(v_ticket, v_asked, 'mention',
      format('%s asks you in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number), new.body);
    perform app.assistra_tell(v_ticket, array(select v_ticket.assignee_id except select unnest(v_asked)), 'note',
      format('%s wrote a note in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_tell_watchers(v_ticket, 'note', format('A note was written in #%s', v_ticket.ticket_number), v_asked || v_ticket.assignee_id);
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
    perform app.assistra_tell_watchers(v_ticket, 'reply', format('The customer answered in #%s', v_ticket.ticket_number), array[v_ticket.assignee_id]);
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

create or replace function app.assistra_tell_watchers(p_ticket public.assistra_tickets, p_type text, p_title text, p_but uuid[] default '{}') returns void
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
  if v_users is null then return; end if;
  perform app.assistra_tell(p_ticket, v_users, p_type, p_title, p_ticket.subject);
  perform app.wake_work('assistra-pass', now() + interval '5 minutes');
end $$;

create or replace function public.assistra_take_form(p_link_id uuid, p_form jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_outside_links;
  v_ticket public.assistra_tickets;
begin
  select * into v from public.assistra_outside_links where id = p_link_id and kind in ('desk', 'ticket');
  if v.kind = 'ticket' then
    select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
    perform app.assistra_receive(v_ticket, jsonb_build_object('text', p_form -> 'text'));
  elsif v.kind = 'desk' then
    -- Where the answer got lost on the way, people press "Send" again.
    if exists (
      select from public.assistra_tickets t join public.assistra_contacts c on c.id = t.contact_id
      where t.workspace_id = v.workspace_id and t.channel = 'form' and t.created_at > now() - interval '1 hour'
        and lower(c.email) = lower(trim(p_form ->> 'email'))
        and t.subject = left(trim(p_form ->> 'subject'), 500) and t.description = left(p_form ->> 'text', 20000)
    ) then return; end if;
    v_ticket := app.assistra_open_ticket(v.workspace_id, jsonb_build_object(
      'subject', p_form -> 'subject', 'description', p_form -> 'text', 'channel', 'form',
      'contact', jsonb_build_object('email', p_form -> 'email', 'name', p_form -> 'name')));
    perform app.assistra_receive(v_ticket, p_form - 'mail_id' - 'digest' - 'files' - 'earlier' - 'is_automatic');
  end if;
end $$;

select app.offer('public.assistra_take_form(uuid,jsonb)', 'service_role');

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

create or replace function public.claim_letters(
  p_most int, p_per_hour int default null, p_known uuid[] default '{}', p_people_per_day int default null
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_room_today int;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
  v_gone jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever sent these disappeared. The server may have them, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  p_per_hour := least(p_per_hour, app.whole(app.mail_settings() ->> 'rateLimitPerHour'));
  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from app.waiting_letters(p_most);
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' order by m.served_at limit 1;
    if found then
      -- An app that is asked for none can say why its readers wait.
      v_room_today := greatest(app.room_today(v_mailing, p_people_per_day), 0);
      begin
        execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
          into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, v_room_today);
      exception when others then
        -- One app's fault must not keep everybody's mail waiting.
        raise warning 'The mailing % was stopped: %', v_mailing.id, sqlerrm;
        update public.mailings set status = 'paused' where id = v_mailing.id;
      end;
      update public.mailings set has_more = v_mailing.has_more,
        served_at = clock_timestamp() + case v_room_today when 0 then interval '5 minutes' else interval '0' end where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  loop
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) into v_gone
    from app.waiting_letters(greatest(p_most, 20)) l join public.mailings m on m.id = l.mailing_id
    where m.can_leave and app.is_suppressed(m.workspace_id, l.email) or app.is_blocked(l.email);
    exit when v_gone is null;
    perform public.note_letters(v_gone);
  end loop;

  with waiting as (
    select * from app.waiting_letters(p_most)
  ), mailing as materialized (
    select id, workspace_id, from_email, can_leave, app.room_today(m, p_people_per_day) as room_today
    from public.mailings m where m.status = 'active' and m.id in (select mailing_id from waiting)
  ), next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, m.room_today
    from waiting l join mailing m on m.id = l.mailing_id
  ), chosen as (
    select id, can_leave from next
    where not can_leave or (place <= v_room_for_many and place_today <= room_today)
    order by can_leave, place limit greatest(least(p_most, v_room), 0)
  ), claimed as (
    update public.mail_letters l
    set status = 'sending', attempts = attempts + 1,
      -- Whoever wrote to one person hears soon that it may have got lost.
      due_at = now() + case when chosen.can_leave then interval '3 minutes' else interval '40 seconds' end
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark
  ), counted as (
    insert into app.mail_counts as c (key, since, count)
    select 'server', v_hour, count(*) from claimed having count(*) > 0
    union all
    select app.domain_key(m), date_trunc('day', now(), 'UTC'), count(*)
    from claimed join public.mailings m on m.id = mailing_id where m.from_email is not null group by 1
    union all
    select 'many by ' || reach.writer, date_trunc('day', now(), 'UTC'), sum(n)
    from (select workspace_id, count(*) as n from claimed join public.mailings m on m.id = mailing_id
      join app.mail_apps a on a.app = m.app and a.more is not null group by 1) sent, app.reach_of(workspace_id) reach
    group by 1
    on conflict (key, since) do update set count = c.count + excluded.count
  )
  select jsonb_agg(to_jsonb(claimed)) into v_letters from claimed;

  if v_letters is not null then
    -- Should this runner disappear, another one goes on.
    perform public.wake_mail(now() + interval '45 seconds');
    return jsonb_build_object('letters', v_letters, 'mailings', (
      select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('is_proven', exists (
        select from public.mail_senders s
        where s.workspace_id = m.workspace_id and s.proven_at is not null
          and s.address in (lower(m.from_email), split_part(lower(m.from_email), '@', 2))
      ))), '[]')
      from public.mailings m
      where m.id <> all (p_known) and m.id in (select (l ->> 'mailing_id')::uuid from jsonb_array_elements(v_letters) l)
    ));
  end if;
  delete from app.mail_counts where since < now() - interval '2 days';
  return jsonb_build_object('letters', '[]'::jsonb, 'mailings', '[]'::jsonb, 'next', (
    select min(at) from (
      select case l.status when 'sending' then l.due_at else greatest(l.due_at, now() + interval '1 minute') end as at
      from public.mail_letters l join public.mailings m on m.id = l.mailing_id
      where l.status = 'sending' or l.status = 'waiting' and m.status = 'active'
      union all
      -- An app may look through many before it finds the next one who is meant.
      select case when v_room_for_many > 0 and app.room_today(m, p_people_per_day) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[],int)', 'service_role');

create or replace function public.note_letters(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e
    ), settled as (
      update public.mail_letters l set
        status = case event when 'held' then 'waiting' when 'later' then case when attempts < 6 then 'waiting' else 'failed' end else event end,
        attempts = attempts - (event = 'held')::int,
        due_at = case event
          when 'held' then now() + interval '2 minutes'
          when 'later' then now() + interval '5 minutes' * power(3, attempts - 1)
          else now() end,
        error = e ->> 'error',
        fields = case when event in ('sent', 'failed', 'dropped') then null else fields end
      from event
      where l.id = event.id and (l.status in ('waiting', 'sending') or l.status = 'uncertain' and event in ('sent', 'failed'))
        and event in ('sent', 'later', 'held', 'failed', 'uncertain', 'dropped')
      returning l.mailing_id, l.email, case when event = 'later' then l.status else event end as event, e
    ), echoed as (
      update public.mail_letters l set echoes = echoes + 1
      from (select distinct on (id) * from event) event
      -- A reader's program may load a picture again and again.
      where l.id = event.id and event in ('opened', 'clicked', 'bounced', 'complained', 'left', 'replied', 'arrived')
        and (echoes < 200 or event in ('complained', 'left'))
      returning l.mailing_id, l.email, event, e
    ), known as (
      select * from settled where event <> 'waiting' union all select * from echoed
    ), suppressed as (
      insert into public.heraldo_suppressions as s (workspace_id, value, reason, source)
      select distinct on (1, 2) m.workspace_id, lower(trim(k.email)),
        case k.event when 'left' then 'unsubscribed' when 'complained' then 'complaint' else 'hard_bounce' end,
        case when k.event in ('left', 'complained') then 'reader' else 'delivery' end
      from known k join public.mailings m on m.id = k.mailing_id
      where k.event in ('left', 'complained') or k.event in ('failed', 'bounced') and k.e ->> 'bounce' = 'hard'
      on conflict (workspace_id, entry_type, value) do update
        set reason = excluded.reason, source = excluded.source, expires_at = null
        where excluded.source = 'reader'
    )
    select m.app, jsonb_agg(k.e || jsonb_build_object('event', k.event)) as events
    from known k join public.mailings m on m.id = k.mailing_id
    group by m.app
  loop
    begin
      perform public.tell_of_letters(v.app, v.events);
    exception when others then
      -- What became of the letters is written down either way; the app hears of it later.
      raise warning '% could not be told of its letters: %', v.app, sqlerrm;
      perform public.schedule_work('tell-of-letters', to_jsonb(v), now() + interval '1 minute');
    end;
  end loop;
end $$;

select app.offer('public.note_letters(jsonb)', 'service_role');

create or replace function app.people_named(p_workspace_id uuid, p_text text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(m.user_id), '{}')
  from public.workspace_members m join public.profiles f on f.user_id = m.user_id
  where m.workspace_id = p_workspace_id and trim(f.display_name) <> ''
    and lower(p_text) ~ ('@' || regexp_replace(lower(f.display_name), '(\W)', '\\\1', 'g') || '(?![[:lower:]])')
$$;
set check_function_bodies = on;
-- End of the functions.
