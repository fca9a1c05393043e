-- Who has to look after a ticket: whoever has it, and everybody who answers customers where nobody does, or nobody who
-- is still here.
create or replace function app.assistra_responsible(p_ticket public.assistra_tickets) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select case when p_ticket.assignee_id = any (agents) then array[p_ticket.assignee_id] else agents end
  from app.assistra_agents(p_ticket.workspace_id) agents
$$;

-- Those who watch a ticket hear of it at once, and get one mail for all that happened within some minutes.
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
