-- People comment in their own name; only the author changes what a comment says. Reactions have a way of their own.
create or replace function app.workstep_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.user_id := auth.uid();
    new.rule_name := null;
    new.reactions := '{}';
    -- An answer to what was deleted meanwhile stands for itself.
    new.parent_id := (select id from public.workstep_comments where id = new.parent_id and task_id = new.task_id);
    return new;
  end if;
  if new.user_id is distinct from old.user_id or new.rule_name is distinct from old.rule_name or new.reactions <> old.reactions
    or new.parent_id is distinct from old.parent_id or new.content <> old.content and old.user_id is distinct from auth.uid()
  then
    raise exception 'Only its author can change this comment.' using errcode = '42501';
  end if;
  new.is_edited := old.is_edited or new.content <> old.content;
  return new;
end $$;

-- Activity, webhooks, rules, and everyone who has to do with the task or is named after "@".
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

-- Gives a reaction or takes it back, and leaves those of others alone. An emoji that nobody gives is gone.
create or replace function public.workstep_react(p_comment_id uuid, p_emoji text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_comment public.workstep_comments;
  v_own constant jsonb := to_jsonb(auth.uid());
  v_given jsonb;
begin
  select * into v_comment from public.workstep_comments where id = p_comment_id for update;
  perform app.workstep_require(v_comment.workspace_id, 'editor');
  if length(p_emoji) not between 1 and 20 then raise exception 'This is no reaction.' using errcode = 'PT422'; end if;
  v_given := app.list(v_comment.reactions -> p_emoji);
  v_given := case when v_given @> v_own then v_given - (auth.uid()::text) else v_given || v_own end;
  update public.workstep_comments set
    reactions = case when v_given = '[]' then reactions - p_emoji else reactions || jsonb_build_object(p_emoji, v_given) end
  where id = p_comment_id returning reactions into v_given;
  return v_given;
end $$;
select app.offer('public.workstep_react(uuid,text)', 'authenticated');
