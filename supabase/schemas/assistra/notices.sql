-- One row for each reader, and none for whoever did it. Guests read no tickets.
create or replace function app.assistra_tell(p_ticket public.assistra_tickets, p_users uuid[], p_type text, p_title text, p_body text default null)
returns void language sql security definer set search_path = '' as $$
  insert into public.assistra_notifications (workspace_id, user_id, type, title, body, link)
  select p_ticket.workspace_id, m.user_id, p_type, left(p_title, 500), left(p_body, 500), p_ticket.id::text
  from public.workspace_members m
  where m.workspace_id = p_ticket.workspace_id and m.user_id = any (p_users) and m.user_id is distinct from auth.uid() and m.role <> 'guest'
$$;

-- Who has to look after a ticket: whoever has it, and everybody who answers customers where nobody does, or nobody who
-- is still here.
create or replace function app.assistra_responsible(p_ticket public.assistra_tickets) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select case when p_ticket.assignee_id = any (agents) then array[p_ticket.assignee_id] else agents end
  from app.assistra_agents(p_ticket.workspace_id) agents
$$;

-- Those who watch a ticket get a notice at once, and one mail for all that happened within some minutes.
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
