-- Nobody writes in a colleague's name. What an agent notes down for a customer is the customer's, and says who did.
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

-- The name below an answer.
create or replace function app.assistra_signature(p_user_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce((select nullif(trim(display_name), '') from public.profiles where user_id = p_user_id), 'Support')
$$;

-- Everything that customers, mails and models get of a conversation comes from here: it knows no notes.
create or replace function app.assistra_public_messages(p_ticket_id uuid) returns setof public.assistra_messages
language sql stable security definer set search_path = '' as $$
  select * from public.assistra_messages where ticket_id = p_ticket_id and not is_internal order by created_at, id
$$;

create or replace function public.assistra_conversation(p_ticket_id uuid, p_most int) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('sender_type', sender_type, 'sender_name', sender_name, 'body', body) order by created_at, id), '[]')
  from (select * from app.assistra_public_messages(p_ticket_id) order by created_at desc, id desc limit p_most) m
$$;
select app.offer('public.assistra_conversation(uuid,integer)', 'service_role');

-- What a new message does to its ticket, and who hears of it.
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

create or replace function app.assistra_texts(p_value jsonb) returns text[] language sql immutable set search_path = '' as $$
  select array(select trim(value) from jsonb_array_elements_text(
    case jsonb_typeof(p_value) when 'array' then p_value when 'string' then jsonb_build_array(p_value) else '[]' end) value
    where trim(value) <> '')
$$;

-- A prepared text with what its names stand for.
create or replace function app.assistra_fill(p_text text, p_ticket public.assistra_tickets, p_author uuid) returns text
language sql stable security definer set search_path = '' as $$
  select replace(replace(replace(p_text,
    '{{customer}}', coalesce((select name from public.assistra_contacts where id = p_ticket.contact_id), 'customer')),
    '{{ticket}}', '#' || p_ticket.ticket_number),
    '{{agent}}', app.assistra_signature(p_author))
$$;

-- Does the actions of a macro or a rule to a ticket, in their order. Without an author it is a rule's own doing.
create or replace function app.assistra_act(p_ticket_id uuid, p_actions jsonb, p_author uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_ticket public.assistra_tickets;
  v_value text;
  v_texts text[];
begin
  for v in select * from jsonb_array_elements(app.list(p_actions)) loop
    select * into v_ticket from public.assistra_tickets where id = p_ticket_id for update;
    v_value := v ->> 'value';
    v_texts := app.assistra_texts(v -> 'value');
    case v ->> 'type'
      when 'reply', 'note' then
        if trim(coalesce(v_value, '')) <> '' then
          insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal, is_automatic)
          values (v_ticket.workspace_id, p_ticket_id, app.assistra_fill(v_value, v_ticket, p_author), p_author,
            case when p_author is null then (select name from public.workspaces where id = v_ticket.workspace_id) else app.assistra_signature(p_author) end,
            (select email from auth.users where id = p_author), v ->> 'type' = 'note', p_author is null);
        end if;
      when 'status' then
        update public.assistra_tickets set status = v_value where id = p_ticket_id and status <> v_value;
      when 'priority' then
        update public.assistra_tickets set priority = v_value where id = p_ticket_id and priority <> v_value;
      when 'assign' then
        update public.assistra_tickets set assignee_id = case when v_value = 'me' then p_author else app.as_id(v_value) end
        where id = p_ticket_id and case when p_author is null
          -- A rule goes on after somebody whom it names has left.
          then coalesce(app.as_id(v_value) = any (app.assistra_agents(v_ticket.workspace_id)), v_value is distinct from 'me') else true end;
      when 'add_tags' then
        update public.assistra_tickets set tags = tags || array(select distinct t from unnest(v_texts) t where t <> all (tags))
        where id = p_ticket_id and not tags @> v_texts;
      when 'remove_tags' then
        update public.assistra_tickets set tags = array(select t from unnest(tags) with ordinality o (t, n) where t <> all (v_texts) order by n)
        where id = p_ticket_id and tags && v_texts;
      else null;
    end case;
  end loop;
end $$;

-- A macro does all of it or nothing, to each ticket, and once for each press: what whoever presses was shown, since it goes out
-- in their name. A colleague may have written something else meanwhile.
create or replace function public.assistra_run_macro(p_macro_id uuid, p_ticket_ids uuid[], p_press uuid, p_shown jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_macros;
begin
  select * into v from public.assistra_macros where id = p_macro_id and (is_shared or created_by = auth.uid());
  perform app.assistra_require(v.workspace_id, 'editor');
  if cardinality(p_ticket_ids) > 1000 then
    raise exception 'Choose at most 1,000 tickets at once.' using errcode = 'PT422';
  end if;
  if app.begin_change(p_press, auth.uid()) is not null then return; end if;
  if v.actions is distinct from p_shown then
    raise exception 'Somebody has changed this macro. Look at it again before you use it.' using errcode = 'PT409';
  end if;
  perform app.assistra_act(id, v.actions, auth.uid()) from public.assistra_tickets where id = any (p_ticket_ids) and workspace_id = v.workspace_id order by id;
  update public.assistra_macros set use_count = use_count + 1 where id = v.id;
  perform app.end_change(p_press, '{}');
end $$;
select app.offer('public.assistra_run_macro(uuid,uuid[],uuid,jsonb)', 'authenticated');

-- Counts how often a prepared text was used, whoever uses it at the same moment.
create or replace function public.assistra_count_use(p_table text, p_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if p_table = 'assistra_ticket_templates' then
    update public.assistra_ticket_templates set usage_count = usage_count + 1 where id = p_id;
  elsif p_table = 'assistra_macros' then
    update public.assistra_macros set use_count = use_count + 1 where id = p_id;
  else
    update public.assistra_canned_responses set use_count = coalesce(use_count, 0) + 1 where id = p_id;
  end if;
end $$;
select app.offer('public.assistra_count_use(text,uuid)', 'authenticated');

create or replace function app.assistra_withdraw() returns trigger language plpgsql set search_path = '' as $$
begin
  new.cancelled_at := now();
  return new;
end $$;
